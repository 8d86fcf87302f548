/*
 * Shows a title as a button and swaps it for a text field while it is edited. The field passes the
 * new name to `onRename`, whose rejection becomes the message shown, and closing it brings the
 * button back.
 */
import { useRef, useState } from 'react'
import { NameField } from '@renderer/kit/controls/NameField'
import { failureMessage } from '@renderer/services/loomwell/transport'

interface RecordingTitleProps {
  title: string
  /** Fails with the reason. */
  onRename(title: string): Promise<void>
}

/** The title is the button that changes it. */
export function RecordingTitle({ title, onRename }: RecordingTitleProps) {
  // Handed on as a function, because the button is not mounted while the field is and exists again
  // only after closing.
  const button = useRef<HTMLButtonElement>(null)
  // The title at the moment editing began, or null while nobody edits. If that was 'Standup' and
  // the title becomes 'Weekly', the two differ and the button returns without any effect.
  const [edited, setEdited] = useState<string | null>(null)

  // When the title changes elsewhere, the field closes.
  if (edited === title) {
    // An empty name is refused here, before `onRename` is called.
    return (
      <NameField
        className="recording-title-field"
        label="Recording title"
        name={title}
        maxLength={255}
        savesOnBlur
        refuse={(name) => (name ? '' : 'A Recording title is required.')}
        failure={(cause) => failureMessage(cause, 'Could not rename the Recording.')}
        onSave={onRename}
        onClose={() => setEdited(null)}
        findName={() => button.current}
      />
    )
  }
  return (
    <h2 aria-label={title}>
      <button
        ref={button}
        type="button"
        className="recording-title"
        aria-label="Edit Recording title"
        aria-description={title}
        data-tooltip="Rename Recording"
        onClick={() => setEdited(title)}
      >
        {title}
      </button>
    </h2>
  )
}
