import { FileText, Globe, Layers } from 'lucide-react'
import {
  type FocusEvent,
  type RefObject,
  use,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useFloatingPlacement } from '@renderer/kit/controls/useFloatingPlacement'
import { SurfaceContext } from '../surface'
import { isSourceClosed, sourceAction } from './citationActions'
import { CitationElement } from './CitationElement'
import type { CitationSource } from './citationSource'
import { citationLocator, citationPill, citationSourceTitle } from './citationText'
import './citations.css'

export const ReferenceUnavailable = () => (
  <span className="citation-reference-unavailable">Reference unavailable</span>
)

/** Names the records that a passage cites: one by its title, several by their number and a list. */
export function StableCitationReference({ referenceIds }: { referenceIds: readonly string[] }) {
  const surface = use(SurfaceContext)
  const sources = Array.from(new Set(referenceIds)).map((id) => {
    const source = surface.citations.find(({ referenceId }) => referenceId === id)
    return source && !isSourceClosed(source, surface) ? source : undefined
  })
  const [source] = sources
  if (surface.awaitsCitations && !source) return <AwaitedReference count={sources.length} />
  const { kind, title } = citationPill(
    referenceIds,
    sources.filter((each) => each !== undefined),
  )
  if (kind === 'several') return <ReferenceList title={title} sources={sources} />
  if (!source) return <ReferenceUnavailable />
  return (
    <span className="citation-reference">
      <CitationElement
        action={sourceAction(source, surface)}
        className="citation-reference-trigger"
        title={title}
        aria-label={`Citation: ${title}`}
      >
        {kind === 'web' ? <Globe /> : <FileText />}
        <span>{title}</span>
      </CitationElement>
    </span>
  )
}

/** Holds the place of a citation until the answer is whole. */
const AwaitedReference = ({ count }: { count: number }) => (
  <span className="citation-reference">
    <span className="citation-reference-trigger" role="img" aria-label="Citation">
      {count > 1 ? <Layers /> : <FileText />}
    </span>
  </span>
)

type Sources = readonly (CitationSource | undefined)[]

/** Its list shows while the pointer or the focus is on it. */
function ReferenceList({ title, sources }: { title: string; sources: Sources }) {
  const trigger = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)

  /** The focus does not go with the list. */
  const close = useCallback(() => {
    if (trigger.current?.parentElement?.contains(document.activeElement)) trigger.current.focus()
    setIsOpen(false)
  }, [])

  useEffect(() => {
    if (!isOpen) return
    /** Takes the key before the panel or dialog around the text can. */
    function closeByKey(event: KeyboardEvent) {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      close()
    }
    document.addEventListener('keydown', closeByKey, true)
    return () => document.removeEventListener('keydown', closeByKey, true)
  }, [isOpen, close])

  return (
    <span
      className="citation-reference"
      onPointerEnter={() => setIsOpen(true)}
      onPointerLeave={() => setIsOpen(false)}
      onFocus={() => setIsOpen(true)}
      onBlur={({ currentTarget, relatedTarget }: FocusEvent) => {
        if (!currentTarget.contains(relatedTarget)) setIsOpen(false)
      }}
    >
      <button
        ref={trigger}
        type="button"
        className="citation-reference-trigger"
        aria-label={`Citations: ${title}`}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(true)}
      >
        <Layers aria-hidden />
        <span>{title}</span>
      </button>
      {isOpen && <ReferencePreview anchorRef={trigger} sources={sources} onChoose={close} />}
    </span>
  )
}

/** Comes before what measures the element, which has no size until it shows. */
function useShownPopover(element: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => element.current?.showPopover(), [element])
}

interface ReferencePreviewProps {
  anchorRef: RefObject<HTMLElement | null>
  sources: Sources
  onChoose(): void
}

/** Lies in the top layer: a message cuts off whatever it holds itself. */
function ReferencePreview({ anchorRef, sources, onChoose }: ReferencePreviewProps) {
  const surface = use(SurfaceContext)
  const preview = useRef<HTMLSpanElement>(null)
  useShownPopover(preview)
  useFloatingPlacement(preview, anchorRef, 'under')
  return (
    <span
      ref={preview}
      popover="manual"
      role="dialog"
      aria-label="Citation references"
      className="citation-reference-preview"
    >
      <span>
        {sources.map((source, at) =>
          source ? (
            <CitationElement
              key={at}
              action={sourceAction(source, surface)}
              className="citation-reference-source"
              onChoose={onChoose}
            >
              <b>{citationSourceTitle(source)}</b>
              <span title={citationLocator(source)}>{citationLocator(source)}</span>
            </CitationElement>
          ) : (
            <ReferenceUnavailable key={at} />
          ),
        )}
      </span>
    </span>
  )
}
