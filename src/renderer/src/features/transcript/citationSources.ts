/*
 * Turns the stored citations of an answer into uniform sources that a transcript can list. Each
 * entry is read as a record, its address is looked for first, and then each field takes the first
 * usable value from a chain of fallbacks. The address also decides the kind, and it can serve as
 * path, title and id. Nothing is thrown out for being incomplete, so the sources keep the number
 * and order of the citations.
 */
import { type JsonRecord, recordOf } from '@shared/json/records'
import { finiteNumber, trimmedText } from './activities/values'
import type { CitationSource } from '@renderer/features/markdown'
import { findExternalUrl, isExternalHttpUrl } from './externalUrl'

const URL_KEYS = ['url', 'href', 'link', 'uri', 'source_url', 'sourceUrl']

/**
 * Uses `||` so that a blank text counts as missing: a title of one space gives way to the next
 * choice.
 */
const firstText = (value: unknown, other?: unknown): string | undefined =>
  trimmedText(value) || trimmedText(other) || undefined

/** Where a web result points; a citation may hold its address anywhere. */
function citationExternalUrl(citation: JsonRecord): string | undefined {
  for (const key of URL_KEYS) {
    const address = trimmedText(citation[key])
    const url = address && findExternalUrl(address)
    if (url) return url
  }
  // Comes after the named keys because this walk takes addresses in property order, where a
  // favicon stored ahead of the link would win.
  return findExternalUrl(citation)
}

function citationKind(type: unknown, url: string | undefined): CitationSource['kind'] {
  // An address outweighs the stored type, so even a `loomwell_document` that holds one becomes a
  // web result.
  if (url || type === 'web_search_result') return 'web_search_result'
  return type === 'loomwell_document' ? type : 'unknown'
}

/** The same fact may stand at the top of a stored citation or in its `document` and `locator`. */
function normalizeCitationSource(citation: JsonRecord, position: number): CitationSource {
  const document = recordOf(citation.document)
  const locator = recordOf(citation.locator)
  // Positions start at 0 and shown numbers at 1, so the first citation without an index of its own
  // gets 1.
  const citationIndex = finiteNumber(citation.index) ?? position + 1
  const url = citationExternalUrl(citation)
  const documentId = firstText(document.id, citation.document_id)
  const documentPath = firstText(document.path, citation.path)
  const absolutePath = firstText(document.absolute_path, citation.absolute_path)
  const path = documentPath ?? absolutePath ?? documentId ?? url ?? `citation-${citationIndex}`
  const quote = firstText(locator.quote, citation.quote)
  const referenceId = firstText(citation.reference_id)
  const favicon = firstText(citation.favicon, citation.favicon_url)
  return {
    id: referenceId ?? documentId ?? url ?? `${path}-${citationIndex}`,
    kind: citationKind(trimmedText(citation.type), url),
    path,
    absolutePath,
    title:
      firstText(document.title, citation.title) ??
      documentPath ??
      url ??
      `Citation ${citationIndex}`,
    content: quote ?? firstText(citation.snippet) ?? '',
    citationIndex,
    referenceId,
    documentId,
    lineNumber: finiteNumber(locator.line_start) ?? finiteNumber(citation.line_start),
    lineEnd: finiteNumber(locator.line_end) ?? finiteNumber(citation.line_end),
    quote,
    url,
    favicon: favicon && isExternalHttpUrl(favicon) ? favicon : undefined,
  }
}

export const normalizeCitationSources = (
  citations: unknown,
): readonly CitationSource[] | undefined =>
  Array.isArray(citations) && citations.length > 0
    ? citations.map((citation, position) => normalizeCitationSource(recordOf(citation), position))
    : undefined
