import type { FindMatch } from './collectMatches'

const HIGHLIGHT_ALL = 'lw-find'
const HIGHLIGHT_ACTIVE = 'lw-find-active'

/** Marks the matches without touching the document. Some browsers cannot. */
export function showHighlights(matches: readonly FindMatch[], active?: FindMatch) {
  if (typeof CSS === 'undefined' || !('highlights' in CSS) || typeof Highlight === 'undefined')
    return
  // The later one shows above the other.
  highlight(HIGHLIGHT_ALL, matches)
  highlight(HIGHLIGHT_ACTIVE, active ? [active] : [])
}

function highlight(name: string, matches: readonly FindMatch[]) {
  const ranges = matches.flatMap(rangeOf)
  CSS.highlights.delete(name)
  if (ranges.length > 0) CSS.highlights.set(name, new Highlight(...ranges))
}

function rangeOf({ node, start, end }: FindMatch): StaticRange[] {
  // The text may have become shorter since it was searched.
  if (end > node.length) return []
  return [
    new StaticRange({
      startContainer: node,
      startOffset: start,
      endContainer: node,
      endOffset: end,
    }),
  ]
}
