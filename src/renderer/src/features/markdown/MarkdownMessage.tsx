import { useLayoutEffect, useMemo, useRef } from 'react'
import { AuthoredSourceList } from './citations/AuthoredSources'
import type { CitationSource } from './citations/citationSource'
import { MarkdownBlocks } from './MarkdownBlocks'
import { PlainText } from './PlainText'
import { SurfaceContext, type MarkdownSurface } from './surface'
import { parseSourceEntries } from './text/authoredSources'
import type { TextOptions } from './text/textReader'
import { useGrowing, type StreamingText } from './useGrowing'
import './figures/figures.css'
import './MarkdownMessage.css'

export interface MarkdownMessageProps
  extends
    TextOptions,
    Partial<Omit<MarkdownSurface, 'citations' | 'authoredSources' | 'renderImageLinks'>> {
  /**
   * A whole text, or one that is still coming: `{ settled, end }`, never the two joined for each frame. When
   * the whole text takes its place under the same key, nothing is drawn again.
   */
  text: string | StreamingText
  /** The records that the text cites. Keep the array while it is the same. */
  citations?: readonly CitationSource[]
  /** Agents may put figures into an answer; documents have none. */
  renderChatBlocks?: boolean
}

const NO_CITATIONS: readonly CitationSource[] = []

/** Draws the Markdown of answers, documents, notices and previews: the one renderer of the dialect. */
export function MarkdownMessage(props: MarkdownMessageProps) {
  const { text, preserveSourceText, renderImageLinks, renderChatBlocks = false } = props
  const growing = useGrowing(text, { preserveSourceText, renderImageLinks })
  const written = growing?.sources.join('\n') ?? ''
  const authoredSources = useMemo(() => parseSourceEntries(written.split('\n')), [written])
  const surface = useSurface(props, authoredSources)
  if (!growing) return <PlainText text={text} />
  return (
    <SurfaceContext value={surface}>
      <div className="message-content">
        <MarkdownBlocks
          text={growing}
          isWhole={typeof text === 'string'}
          chatBlocks={renderChatBlocks}
        />
        {authoredSources.length > 0 && <AuthoredSourceList />}
      </div>
    </SurfaceContext>
  )
}

/** Only a change that can be seen draws the links and images again; a click reaches the newest handler. */
function useSurface(
  props: MarkdownMessageProps,
  authoredSources: MarkdownSurface['authoredSources'],
): MarkdownSurface {
  const {
    awaitsCitations = false,
    citationConversationId,
    citations = NO_CITATIONS,
    companyWide = false,
    disablePrivateWikiLinkActions = false,
    documentPath,
    renderImageLinks = false,
  } = props
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })
  const opensCitations = props.onCitationClick !== undefined
  const opensWikiLinks = props.onWikiLinkClick !== undefined
  return useMemo(
    () => ({
      authoredSources,
      awaitsCitations,
      citationConversationId,
      citations,
      companyWide,
      disablePrivateWikiLinkActions,
      documentPath,
      renderImageLinks,
      onCitationClick: opensCitations
        ? (index, source, event) => latest.current.onCitationClick?.(index, source, event)
        : undefined,
      onWikiLinkClick: opensWikiLinks
        ? (target, event) => latest.current.onWikiLinkClick?.(target, event)
        : undefined,
    }),
    [
      authoredSources,
      awaitsCitations,
      citationConversationId,
      citations,
      companyWide,
      disablePrivateWikiLinkActions,
      documentPath,
      opensCitations,
      opensWikiLinks,
      renderImageLinks,
    ],
  )
}
