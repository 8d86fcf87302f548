import { useEffect, useEffectEvent, useRef } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import type { ImagePlace } from '../images/documentImages'
import { DeckFrame } from './DeckFrame'
import './Presentation.css'

interface PresentationProps {
  text: string
  title: string
  place: ImagePlace
  onEnd(): void
}

/** A deck over the whole screen, or over the window where that is refused. */
export function Presentation({ onEnd, ...deck }: PresentationProps) {
  const stage = useRef<HTMLElement>(null)
  useFullScreen(onEnd)
  return (
    <AppModal
      ariaLabel={`Presentation of ${deck.title}`}
      className="deck-presentation"
      dialogRef={stage}
      onClose={onEnd}
      hasHeader={false}
    >
      <DeckFrame
        {...deck}
        onExit={onEnd}
        // The arrow keys turn the slides at once.
        onShown={() => stage.current?.querySelector('iframe')?.focus()}
      />
    </AppModal>
  )
}

function useFullScreen(onLeft: () => void) {
  const leave = useEffectEvent(onLeft)
  useEffect(() => {
    const refused = () => {
      // The window is covered all the same.
    }
    document.documentElement.requestFullscreen().catch(refused)
    const follow = () => document.fullscreenElement ?? leave()
    document.addEventListener('fullscreenchange', follow)
    return () => {
      document.removeEventListener('fullscreenchange', follow)
      if (document.fullscreenElement) document.exitFullscreen().catch(refused)
    }
  }, [])
}
