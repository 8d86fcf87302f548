import { isWebAddress } from '@shared/text/webAddress'
import type { CitationSource } from './citationSource'

/** What people call a source: its title, else the site that it comes from. */
export function citationSourceTitle({ title, url }: Pick<CitationSource, 'title' | 'url'>): string {
  const name = title.trim()
  if (name && !isWebAddress(name)) return name
  const address = url || name
  return isWebAddress(address) && URL.canParse(address)
    ? new URL(address).hostname.replace(/^www\./, '')
    : 'Source'
}

/** Where in a source the cited words stand. */
export function citationLocator({ lineNumber, lineEnd, quote, path, url }: CitationSource): string {
  if (!lineNumber) return quote || path || url || ''
  return lineEnd && lineEnd !== lineNumber ? `line ${lineNumber}–${lineEnd}` : `line ${lineNumber}`
}

/** What the reader shows for cited records: the title of one, or how many there are. */
export function citationPill(
  referenceIds: readonly string[],
  citations: readonly CitationSource[],
): { kind: 'web' | 'document' | 'several' | 'missing'; title: string } {
  const ids = new Set(referenceIds)
  if (ids.size > 1) return { kind: 'several', title: `${ids.size} references` }
  const source = citations.find(({ referenceId }) => referenceId && ids.has(referenceId))
  if (!source) return { kind: 'missing', title: 'Reference unavailable' }
  const kind = source.kind === 'web_search_result' ? 'web' : 'document'
  return { kind, title: citationSourceTitle(source) }
}
