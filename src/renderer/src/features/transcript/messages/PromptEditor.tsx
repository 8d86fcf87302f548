import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'

/** False, or a failure, refuses the edit. */
export type EditHandler = (text: string) => boolean | void | Promise<boolean | void>

/** Whoever takes the edit reports its failures; the text stays here for another try. */
async function isTaken(onSubmit: EditHandler, text: string) {
  try {
    return (await onSubmit(text)) !== false
  } catch {
    return false
  }
}

interface PromptEditorProps {
  label: string
  text: string
  onSubmit: EditHandler
  onClose: () => void
  /** What stays as it is. */
  children?: ReactNode
}

/** Edits a sent prompt where it stands. It closes only when the edit was accepted or cancelled. */
export function PromptEditor({ label, text, onSubmit, onClose, children }: PromptEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const [draft, setDraft] = useState(text)
  const [isSubmitting, setIsSubmitting] = useState(false)

  useLayoutEffect(() => {
    const element = field.current
    element?.focus()
    element?.setSelectionRange(element.value.length, element.value.length)
  }, [])

  async function submit() {
    const edited = draft.trim()
    if (!edited || isSubmitting) return
    if (edited === text.trim()) return onClose()
    setIsSubmitting(true)
    const isAccepted = await isTaken(onSubmit, edited)
    setIsSubmitting(false)
    if (isAccepted) onClose()
  }

  function handleKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && !event.shiftKey) void submit()
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <>
      <textarea
        ref={field}
        className="prompt-editor"
        aria-label={label}
        rows={1}
        value={draft}
        readOnly={isSubmitting}
        onChange={(event) => setDraft(event.target.value)}
        onKeyDown={handleKey}
      />
      {children}
      <Button variant="ghost" loading={isSubmitting} onClick={onClose}>
        Cancel
      </Button>
    </>
  )
}
