import { createContext, type MouseEvent } from 'react'
import type { CitationSource } from './citations/citationSource'
import type { AuthoredSourceEntry } from './text/authoredSources'

type CitationClick = (index: number, source: CitationSource | undefined, event: MouseEvent) => void
export type WikiLinkClick = (target: string, event: MouseEvent) => void

/** What the place where a text is shown gives its links and images. */
export interface MarkdownSurface {
  citations: readonly CitationSource[]
  /** The answer still comes: what it cites is told with its end. */
  awaitsCitations: boolean
  authoredSources: readonly AuthoredSourceEntry[]
  /** Absent when nothing happens there. */
  onCitationClick?: CitationClick
  onWikiLinkClick?: WikiLinkClick
  documentPath?: string
  companyWide: boolean
  citationConversationId?: string
  renderImageLinks: boolean
  disablePrivateWikiLinkActions: boolean
}

export const SurfaceContext = createContext<MarkdownSurface>({
  citations: [],
  awaitsCitations: false,
  authoredSources: [],
  companyWide: false,
  renderImageLinks: false,
  disablePrivateWikiLinkActions: false,
})

/** The labels of the footnotes, in the order of their numbers. */
export const FootnoteOrder = createContext<readonly string[]>([])

/** Whether the block that is drawn may still change with the next words. */
export const IsOpenBlock = createContext(false)
