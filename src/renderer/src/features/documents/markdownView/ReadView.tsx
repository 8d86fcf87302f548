import { type MouseEvent, useEffect, useMemo, useRef, useState } from 'react'
import { documentReferenceCitations, isTangled, MarkdownMessage } from '@renderer/features/markdown'
import { classNames } from '@renderer/kit/controls/classNames'
import { nextFrame, painted } from '@renderer/kit/lib/nextFrame'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { TangledText } from '../source/TangledText'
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
const BEGINNING = 4000

/** A long text shows its beginning before the rest of it is drawn. */
function useBeginningFirst(content: string, isWholeAtOnce: boolean) {
  const [isWhole, setIsWhole] = useState(isWholeAtOnce)
  useEffect(() => void painted().then(() => setIsWhole(true)), [])
  const cut = isWhole ? -1 : content.indexOf('\n\n', BEGINNING)
  const text = useMemo(
    () => (cut < 0 ? content : { settled: content.slice(0, cut + 2), end: '' }),
    [content, cut],
  )
  return { text, isWhole }
}

/**
 * What lies below the screen is laid out part by part in the frames after it was drawn; until then it can
 * be found, reached and read out, and only its height is a guess. Returns whether that still goes on.
 */
function useLaidOutByParts(text: React.RefObject<HTMLElement | null>, isWhole: boolean) {
  const [isGoingOn, setIsGoingOn] = useState(!isWhole)
  useEffect(() => {
    if (!isGoingOn || !isWhole) return
    const parts = text.current?.querySelectorAll<HTMLElement>('.message-part').values()
    const layOutNext = () => {
      const part = parts?.next().value
      if (!part) return setIsGoingOn(false)
      part.style.contentVisibility = 'visible'
      cancel = nextFrame(layOutNext)
    }
    let cancel = nextFrame(layOutNext)
    return () => cancel()
  }, [text, isGoingOn, isWhole])
  return isGoingOn
}

/** The text of a Markdown document, to read. */
export function ReadView(props: ReadViewProps) {
  const { content } = props
  if (!useMemo(() => isTangled(content), [content])) return <FormattedText {...props} />
  return (
    <div className="document-text document-text--read">
      <TangledText text={content} />
    </div>
  )
}

function FormattedText({
  document,
  content,
  isWholeAtOnce = false,
  citationConversationId,
  onOpenWikiTarget,
}: ReadViewProps) {
  const citations = useMemo(() => documentReferenceCitations(content), [content])
  const { text, isWhole } = useBeginningFirst(content, isWholeAtOnce)
  const element = useRef<HTMLDivElement>(null)
  const isArriving = useLaidOutByParts(element, isWhole)
  return (
    <div
      ref={element}
      className={classNames(
        'document-text document-text--read',
        isArriving && 'document-text--arriving',
      )}
    >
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
