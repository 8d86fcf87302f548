import type { Nodes } from 'mdast'
import { referenceUrl } from './links'

const ANNOTATION = /^loomwell:cite:v1:([A-Za-z0-9]{10})$/

const citedId = (node: Nodes | undefined): string | undefined =>
  node?.type === 'link' ? ANNOTATION.exec(node.title ?? '')?.[1] : undefined

/**
 * Documents keep a citation as an ordinary link whose title names the record. Such links with only blanks
 * between them become one reference to all of their records.
 */
export function joinAnnotatedLinks(tree: Nodes): void {
  if (!('children' in tree) || tree.type === 'link') return
  const all: Nodes[] = tree.children
  const kept: Nodes[] = []
  for (let at = 0; at < all.length; at++) {
    const node = all[at]
    if (!node) continue
    kept.push(node)
    const id = citedId(node)
    if (id === undefined || node.type !== 'link') {
      joinAnnotatedLinks(node)
      continue
    }
    const ids = new Set([id])
    for (;;) {
      const next = isBlank(all[at + 1]) ? citedId(all[at + 2]) : undefined
      if (next === undefined) break
      ids.add(next)
      at += 2
    }
    node.url = referenceUrl([...ids])
    node.title = null
  }
  all.splice(0, all.length, ...kept)
}

const isBlank = (node: Nodes | undefined): boolean =>
  node?.type === 'text' && /^\s+$/.test(node.value)
