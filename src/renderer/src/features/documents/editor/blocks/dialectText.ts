import { parseWikiLinkContent } from '@shared/knowledge/wikiLinks'
import { type CitationSource, citationPill } from '@renderer/features/markdown'

/** A stretch of a text that the reader shows as something else. */
export interface DialectPiece {
  start: number
  end: number
  className: string
  /** The part of it that people read; the rest folds away. */
  label?: { start: number; end: number }
  /** Stands in place of all of it. */
  pill?: { kind: string; title: string }
}

const WIKI_LINK = /\[\[([^\]\n]+)\]\]/g
const CITATION = /\[cite:([A-Za-z0-9]{10}(?:,[A-Za-z0-9]{10})*)\]/g
const FORMULA = /\$\$[^$]+\$\$|\$[^\s$](?:[^$\n]*[^\s$])?\$(?!\d)/g

const placeOf = ({ index, 0: source }: RegExpExecArray) => ({
  start: index,
  end: index + source.length,
})

export function dialectPieces(
  text: string,
  citations: () => readonly CitationSource[],
): DialectPiece[] {
  if (!/[[$]/.test(text)) return []
  const wikiLinks = Array.from(text.matchAll(WIKI_LINK)).flatMap((found): DialectPiece[] => {
    const place = placeOf(found)
    const link = parseWikiLinkContent(found[1] ?? '')
    if (!link) return []
    const at = found[0].lastIndexOf(link.label)
    // Only the private root has another name for its readers.
    const start = place.start + Math.max(at, 2)
    const end = at < 0 ? place.end - 2 : start + link.label.length
    return [{ ...place, className: 'markdown-doc-wiki-link', label: { start, end } }]
  })
  const cited = Array.from(text.matchAll(CITATION), (found): DialectPiece => {
    const pill = citationPill((found[1] ?? '').split(','), citations())
    return { ...placeOf(found), className: 'markdown-doc-citation', pill }
  })
  const formulas = Array.from(text.matchAll(FORMULA), (found): DialectPiece => {
    return { ...placeOf(found), className: 'markdown-doc-formula' }
  })
  return [...wikiLinks, ...cited, ...formulas]
}
