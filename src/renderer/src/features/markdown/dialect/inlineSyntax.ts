import type { Nodes, PhrasingContent } from 'mdast'
import { parseWikiLinkContent } from '@shared/knowledge/wikiLinks'
import { citationUrl, parseCitationIndexes, referenceUrl, wikiLinkUrl } from './links'

/** A wiki link, records cited by their ids, or sources cited by their numbers. */
const TOKEN =
  /\[\[((?:(?!\[\[)[^])*?)\]\]|(?<!\\)\[cite:([A-Za-z0-9]{10}(?:,[A-Za-z0-9]{10})*)\]|\[(?:\s*citation\s*:\s*)?([\d,\s]+)\]/gi

/** Makes links of the dialect's tokens, everywhere but in code and in other links. */
export function linkTokens(tree: Nodes, quoted = false): void {
  if (!('children' in tree) || tree.type === 'link') return
  const inQuote = quoted || tree.type === 'blockquote'
  const all: Nodes[] = tree.children
  if (!all.some((node) => node.type === 'text' && (inQuote || node.value.includes('[')))) {
    for (const node of all) linkTokens(node, inQuote)
    return
  }
  const linked = all.flatMap((node): Nodes[] => {
    if (node.type === 'text') return readTokens(node.value, inQuote)
    linkTokens(node, inQuote)
    return [node]
  })
  all.splice(0, all.length, ...linked)
}

/** A line break within a quote is meant as one. */
function readTokens(value: string, hardBreaks: boolean): PhrasingContent[] {
  const nodes: PhrasingContent[] = []
  const addText = (text: string) => {
    const lines = hardBreaks ? text.split('\n') : [text]
    lines.forEach((line, at) => {
      if (at > 0) nodes.push({ type: 'break' })
      if (line) nodes.push({ type: 'text', value: line })
    })
  }
  let done = 0
  for (const match of value.matchAll(TOKEN)) {
    const link = readToken(match)
    if (!link) continue
    addText(value.slice(done, match.index))
    nodes.push(link)
    done = match.index + match[0].length
  }
  addText(value.slice(done))
  return nodes
}

function readToken([written, wikiLink, ids, indexes]: RegExpExecArray):
  | PhrasingContent
  | undefined {
  if (wikiLink !== undefined) {
    const link = parseWikiLinkContent(wikiLink)
    return link ? linkTo(wikiLinkUrl(link.target), link.label) : undefined
  }
  if (ids !== undefined) {
    const distinct = [...new Set(ids.split(','))]
    return linkTo(referenceUrl(distinct), distinct.join(','))
  }
  const cited = parseCitationIndexes(indexes ?? '')
  // Without a source it stays as it is written.
  return cited.length > 0 ? linkTo(citationUrl(cited), written) : undefined
}

const linkTo = (url: string, value: string): PhrasingContent => ({
  type: 'link',
  url,
  title: null,
  children: [{ type: 'text', value }],
})
