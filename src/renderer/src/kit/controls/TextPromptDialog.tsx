/*
 * Holds the typed text in its own state and hands it to the caller once, when the form is
 * submitted by Enter or by the confirming button. Cancelling calls `onClose` alone, while an
 * answer calls `onClose` and then `onAnswer`, so `onClose` by itself doesn't tell that nothing was
 * answered.
 */
import { type FormEvent, type RefObject, useState } from 'react'
import { AppModal } from './AppModal'
import { Button } from './Button'
import { TextField } from './TextField'

interface TextPromptDialogProps {
  /** What is asked for: title and name of the field. */
  message: string
  initialText?: string
  placeholder?: string
  confirmLabel: string
  returnFocusRef?: RefObject<HTMLElement | null>
  onAnswer: (text: string) => void
  onClose: () => void
}

/** Asks for a line of text. */
export function TextPromptDialog({
  message,
  initialText = '',
  placeholder,
  confirmLabel,
  returnFocusRef,
  onAnswer,
  onClose,
}: TextPromptDialogProps) {
  // `initialText` counts on the first render only; a later change of it leaves the typed text
  // alone.
  const [text, setText] = useState(initialText)

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    onClose()
    // Handed on as typed, neither trimmed nor checked: an empty field answers with ''.
    onAnswer(text)
  }

  return (
    <AppModal
      ariaLabel={message}
      title={message}
      onClose={onClose}
      closeOnBackdrop
      returnFocusRef={returnFocusRef}
    >
      <form onSubmit={submit}>
        <TextField
          label={message}
          hideLabel
          autoFocus
          value={text}
          placeholder={placeholder}
          onChange={({ target }) => setText(target.value)}
        />
        <div className="app-modal-actions">
          <Button onClick={onClose}>Cancel</Button>
          <Button type="submit" variant="primary">
            {confirmLabel}
          </Button>
        </div>
      </form>
    </AppModal>
  )
}
