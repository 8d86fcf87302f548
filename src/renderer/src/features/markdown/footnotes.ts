/*
 * Gathers the calls and definitions of footnotes from all sources and has them converted together,
 * so that numbering runs across the blocks.
 */
import type { Root as HtmlRoot } from 'hast'
import type { FootnoteDefinition, FootnoteReference, Nodes } from 'mdast'
import { toHast } from 'mdast-util-to-hast'
import { dialectTree, finish, type Drawing } from './htmlTree'

export interface Footnotes {
  /** Their labels, in the order of the first call. */
  order: readonly string[]
  /** What they say. */
  section: HtmlRoot
}

/** Draws the footnotes that the blocks call. */
export function drawFootnotes(sources: readonly string[], drawing: Drawing): Footnotes {
  const calls: FootnoteReference[] = []
  const callsInNotes: FootnoteReference[] = []
  const notes: FootnoteDefinition[] = []
  const collect = (node: Nodes, found: FootnoteReference[]): void => {
    if (node.type === 'footnoteReference') found.push(node)
    if (node.type === 'footnoteDefinition') notes.push(node)
    if (!('children' in node)) return
    // Calls inside a note are kept apart, so that in the order they come after those in the
    // running text.
    const inside = node.type === 'footnoteDefinition' ? callsInNotes : found
    for (const child of node.children) collect(child, inside)
  }
  for (const source of sources) collect(dialectTree(source, drawing), calls)
  // The paragraph exists only to call the notes, since `toHast` writes out just those that are
  // called. The filter below drops it again and keeps the section.
  const tree = toHast(
    { type: 'root', children: [{ type: 'paragraph', children: calls }, ...notes] },
    { allowDangerousHtml: true },
  )
  const children = tree.type === 'root' ? tree.children : []
  const section = children.filter((node) => node.type === 'element' && node.tagName === 'section')
  // A set keeps the first place of each label, so repeated calls do not move it.
  return {
    order: [...new Set([...calls, ...callsInNotes].map(({ identifier }) => identifier))],
    section: finish({ type: 'root', children: section }, true, drawing.chatBlocks),
  }
}
