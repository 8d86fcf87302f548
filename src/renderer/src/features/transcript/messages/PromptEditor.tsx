import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { focusAtEnd } from '@renderer/kit/lib/focusAtEnd'
import { growField } from '@renderer/kit/lib/growField'
import { isComposing } from '@renderer/kit/lib/isComposing'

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

/** Keeps what somebody has made of a prompt until they send or cancel it; empty when there is nothing. */
export interface KeptEdit {
  text: string
  write(text: string): void
}

interface PromptEditorProps {
  label: string
  text: string
  kept?: KeptEdit
  onSubmit: EditHandler
  onClose: () => void
  /** What stays as it is. */
  children?: ReactNode
}

/** Edits a sent prompt where it stands. It closes only when the edit was accepted or cancelled. */
export function PromptEditor(props: PromptEditorProps) {
  const { label, text, kept, onSubmit, children } = props
  const field = useRef<HTMLTextAreaElement>(null)
  const [draft, setDraft] = useState(kept?.text || text)
  const [isSubmitting, setIsSubmitting] = useState(false)

  useLayoutEffect(() => growField(field.current))
  useLayoutEffect(() => focusAtEnd(field.current), [])

  function onClose() {
    kept?.write('')
    props.onClose()
  }
  function write(next: string) {
    setDraft(next)
    kept?.write(next === text ? '' : next)
  }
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
    if (isComposing(event)) return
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
        onChange={(event) => write(event.target.value)}
        onKeyDown={handleKey}
      />
      {children}
      <Button variant="ghost" loading={isSubmitting} onClick={onClose}>
        Cancel
      </Button>
    </>
  )
}
