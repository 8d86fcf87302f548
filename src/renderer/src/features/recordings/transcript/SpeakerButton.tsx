/*
 * Puts the name of a row's speaker on a button that opens and closes the speaker menu, anchored to
 * that button.
 */
import { ChevronDown } from 'lucide-react'
import { useRef, useState } from 'react'
import { FloatingPanel } from '@renderer/kit/controls/FloatingPanel'
import { SpeakerMenu, type SpokenRow } from './SpeakerMenu'

/** Who spoke a row, and the way to say that it was somebody else. */
export function SpeakerButton({ row, speaker }: SpokenRow) {
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)

  // Runs after a choice in the menu. The menu goes away together with whatever had the focus in
  // it, so the focus is put back on the button. When the panel itself asks to close, only the open
  // state changes.
  function close() {
    setIsOpen(false)
    button.current?.focus()
  }

  return (
    <div className="transcript-speaker">
      <button
        ref={button}
        type="button"
        aria-label={`Choose speaker for transcript row ${row.timestamp}`}
        aria-description={speaker.name}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        title={speaker.name}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span>{speaker.name}</span>
        <ChevronDown />
      </button>
      {isOpen && (
        <FloatingPanel
          anchorRef={button}
          placement="under"
          className="speaker-menu"
          onClose={() => setIsOpen(false)}
        >
          <SpeakerMenu row={row} speaker={speaker} onChosen={close} />
        </FloatingPanel>
      )}
    </div>
  )
}
