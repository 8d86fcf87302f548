import { plainLetters } from '@renderer/kit/lib/plainLetters'

/** A place in one text node; the end is exclusive. */
export interface FindMatch {
  node: Text
  start: number
  end: number
}

const SKIPPED = 'script, style, svg, .mermaid-diagram-shell'

/** Every occurrence in the text that is drawn to be read. What somebody is writing in is not searched. */
export function collectMatches(root: Element, query: string): FindMatch[] {
  const needle = plainLetters(query)
  if (!needle) return []
  return Array.from(root.querySelectorAll('.message-content'))
    .filter((text) => !text.closest('[contenteditable="true"]'))
    .flatMap(textNodes)
    .flatMap((node) => matchesIn(node, needle))
}

function textNodes(text: Element): Text[] {
  const walker = document.createTreeWalker(text, NodeFilter.SHOW_TEXT)
  const nodes: Text[] = []
  while (walker.nextNode()) {
    const node = walker.currentNode
    if (node instanceof Text && node.data.trim() && !node.parentElement?.closest(SKIPPED))
      nodes.push(node)
  }
  return nodes
}

function matchesIn(node: Text, needle: string): FindMatch[] {
  const text = plainLetters(node.data)
  const matches: FindMatch[] = []
  for (let start = text.indexOf(needle); start >= 0;) {
    const end = start + needle.length
    matches.push({ node, start, end })
    start = text.indexOf(needle, end)
  }
  return matches
}
