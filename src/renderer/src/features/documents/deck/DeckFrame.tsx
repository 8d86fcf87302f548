/*
 * Shows the text of a deck as slides in a framed page and rebuilds that page after the text
 * changes. A new text waits for a pause in typing and then becomes `newest`, from which
 * SwappedFrame has a page built. The page reports its slide by message; the place is kept in a ref
 * and handed to the next build.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import { isRecord } from '@shared/json/records'
import { useSourceDownload } from '../download/useSourceDownload'
import { SwappedFrame } from '../frames/SwappedFrame'
import { useFrameImages } from '../frames/useFrameImages'
import { imageInDeck, type ImagePlace } from '../images/documentImages'
import { buildDeckPage, type SlidePlace } from './deckPage'

interface DeckFrameProps {
  /** The whole document. */
  text: string
  title: string
  place: ImagePlace
  /** Keeps the slide of whoever looks at something else meanwhile. */
  at?: RefObject<SlidePlace | undefined>
  /** Makes it a presentation, which Escape ends. */
  onExit?: () => void
  onShown?: () => void
}

const REBUILD_DEBOUNCE_MS = 400

/** The slides of a deck. Another text shows on the slide where the one before stood. */
export function DeckFrame({ text, title, place, onExit, onShown, ...props }: DeckFrameProps) {
  const [newest, setNewest] = useState(() => ({ id: 0, text }))
  useEffect(() => {
    // Ends the cycle after setNewest, and also drops a pending rebuild when somebody types back to
    // the text already shown within the 400 ms.
    if (text === newest.text) return
    const timer = setTimeout(() => setNewest({ id: newest.id + 1, text }), REBUILD_DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [text, newest])
  const ownPlace = useRef<SlidePlace>(undefined)
  // A ref from the caller survives this frame being unmounted; its own does not.
  const { at = ownPlace } = props
  const save = useSourceDownload(place)
  const sendImage = useFrameImages(place, imageInDeck)
  return (
    <SwappedFrame
      newest={newest}
      title={title}
      build={(deck) =>
        buildDeckPage(deck.text, {
          isOurs: (source) => imageInDeck(source, place.documentPath) !== undefined,
          at: at.current,
          isPresentation: onExit !== undefined,
        })
      }
      isReady={isSlideState}
      onSave={(deck) => save(deck.text)}
      onMessage={(_deck, data, reply) => {
        sendImage(data, reply)
        if (isSlideState(data)) {
          // The place is empty only until the first report, so onShown runs once, and not at all
          // if the caller's ref already holds a slide.
          if (!at.current) onShown?.()
          // Kept in a ref, so moving through the slides renders nothing again.
          at.current = { indexh: data.indexh, indexv: data.indexv }
        } else if (isRecord(data) && data.type === 'lw:exit-present') onExit?.()
      }}
    />
  )
}

/**
 * Also serves as the sign that a page is ready: its first well-formed slide report.
 */
const isSlideState = (data: unknown): data is SlidePlace =>
  isRecord(data) &&
  data.type === 'lw:slide-state' &&
  typeof data.indexh === 'number' &&
  typeof data.indexv === 'number'
