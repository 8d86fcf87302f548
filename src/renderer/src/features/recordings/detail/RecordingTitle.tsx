import { type KeyboardEvent, useId, useRef, useState } from 'react'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { failureMessage } from '@renderer/services/loomwell/transport'

interface RecordingTitleProps {
  title: string
  /** Fails with the reason. */
  onRename(title: string): Promise<void>
}

/** The title is the button that changes it. */
export function RecordingTitle({ title, onRename }: RecordingTitleProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [edited, setEdited] = useState<string | null>(null)

  // When the title changes elsewhere, the field closes.
  if (edited === title) {
    return (
      <TitleField
        title={title}
        onRename={onRename}
        onClose={() => setEdited(null)}
        findTitle={() => button.current}
      />
    )
  }
  return (
    <h2>
      <button
        ref={button}
        type="button"
        className="recording-title"
        aria-label="Edit Recording title"
        title="Rename Recording"
        onClick={() => setEdited(title)}
      >
        {title}
      </button>
    </h2>
  )
}

const MAX_LENGTH = 255

interface TitleFieldProps extends RecordingTitleProps {
  onClose(): void
  findTitle(): HTMLElement | null
}

function TitleField({ title, onRename, onClose, findTitle }: TitleFieldProps) {
  const errorId = useId()
  const [draft, setDraft] = useState(title)
  const [error, setError] = useState('')
  const [isSaving, setIsSaving] = useState(false)
  /** Closing takes the focus from the field, which would save the title. */
  const isClosed = useRef(false)
  useFocusReturn(findTitle)

  function close() {
    isClosed.current = true
    onClose()
  }

  async function save() {
    if (isSaving || isClosed.current) return
    const next = draft.trim()
    if (!next) return setError('A Recording title is required.')
    if (next === title) return close()
    setIsSaving(true)
    try {
      await onRename(next)
      close()
    } catch (failure) {
      setError(failureMessage(failure, 'Could not rename the Recording.'))
      setIsSaving(false)
    }
  }

  function endByKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') void save()
    else if (event.key === 'Escape') close()
  }

  return (
    <>
      <input
        className="recording-title"
        aria-label="Recording title"
        aria-invalid={error ? true : undefined}
        aria-describedby={error ? errorId : undefined}
        autoFocus
        maxLength={MAX_LENGTH}
        value={draft}
        readOnly={isSaving}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => {
          setDraft(target.value)
          setError('')
        }}
        onKeyDown={endByKey}
        onBlur={() => void save()}
      />
      {error && (
        <FormMessage id={errorId} role="alert">
          {error}
        </FormMessage>
      )}
    </>
  )
}
