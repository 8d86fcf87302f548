import { type MouseEvent, useEffect, useMemo, useState } from 'react'
import { documentReferenceCitations, MarkdownMessage } from '@renderer/features/markdown'
import { painted } from '@renderer/kit/lib/nextFrame'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import './documentText.css'

interface ReadViewProps {
  document: Pick<LoomwellDocument, 'path' | 'companyWide'>
  content: string
  /** Draws all of it before it shows, for people who are somewhere in its middle. */
  isWholeAtOnce?: boolean
  citationConversationId?: string
  onOpenWikiTarget?: (target: string, documentPath: string, event: MouseEvent) => void
}

/** In characters: more than a screen holds. */
const BEGINNING = 6000

/** A long text shows its beginning before the rest of it is drawn. */
function useBeginningFirst(content: string, isWholeAtOnce: boolean) {
  const [isWhole, setIsWhole] = useState(isWholeAtOnce)
  useEffect(() => void painted().then(() => setIsWhole(true)), [])
  const cut = isWhole ? -1 : content.indexOf('\n\n', BEGINNING)
  return useMemo(
    () => (cut < 0 ? content : { settled: content.slice(0, cut + 2), end: '' }),
    [content, cut],
  )
}

/** The text of a Markdown document, to read. */
export function ReadView({
  document,
  content,
  isWholeAtOnce = false,
  citationConversationId,
  onOpenWikiTarget,
}: ReadViewProps) {
  const citations = useMemo(() => documentReferenceCitations(content), [content])
  const text = useBeginningFirst(content, isWholeAtOnce)
  return (
    <div className="document-text document-text--read">
      <MarkdownMessage
        text={text}
        citations={citations}
        companyWide={document.companyWide}
        citationConversationId={citationConversationId}
        documentPath={document.path}
        onWikiLinkClick={
          onOpenWikiTarget && ((target, event) => onOpenWikiTarget(target, document.path, event))
        }
      />
    </div>
  )
}
