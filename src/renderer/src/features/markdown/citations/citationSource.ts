/** A citation of an answer or document, in the form in which it is shown and opened. */
export interface CitationSource {
  /** Stays the same when the citation is read again. */
  id: string
  kind: 'web_search_result' | 'loomwell_document' | 'unknown'
  /** The document's path, else the address, else a made-up key; never empty. */
  path: string
  absolutePath?: string
  title: string
  /** The quoted passage or snippet, empty when there is none. */
  content: string
  /** The number under which the answer cites it. */
  citationIndex: number
  referenceId?: string
  documentId?: string
  /** First and last cited line. */
  lineNumber?: number
  lineEnd?: number
  quote?: string
  /** An absolute `http` or `https` address, as is the site's icon. */
  url?: string
  favicon?: string
}
