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
