import type { Editor } from '@tiptap/core'
import { type FormEvent, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { pageZoom } from '@renderer/kit/lib/pageZoom'

const GAP = 8

interface LinkFormProps {
  editor: Editor
  /** The selection stands in a link. */
  hasLink: boolean
  onClose: () => void
}

/** Sets, changes or removes the address of the selected link. */
export function LinkForm({ editor, hasLink, onClose }: LinkFormProps) {
  const [address, setAddress] = useState<string>(() => editor.getAttributes('link').href ?? '')
  const [error, setError] = useState('')
  const form = useRef<HTMLFormElement>(null)
  useLayoutEffect(() => {
    if (form.current) uncoverSelection(form.current, editor)
  }, [editor])

  function cancel() {
    onClose()
    editor.commands.focus()
  }

  function removeLink() {
    editor.chain().focus().extendMarkRange('link').unsetLink().run()
    onClose()
  }

  function apply(event: FormEvent) {
    event.preventDefault()
    const href = address.trim()
    if (!href) return removeLink()
    // Asked first, so that the focus stays in the field: the next keys correct the address.
    if (!editor.can().setLink({ href })) return setError('Enter a valid link URL.')
    editor.chain().focus().extendMarkRange('link').setLink({ href }).run()
    onClose()
  }

  function cancelByKey(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    cancel()
  }

  return (
    <form ref={form} className="editor-link-form" aria-label="Edit link" onSubmit={apply}>
      <input
        className="text-input text-input--md"
        aria-label="Link URL"
        placeholder="https://…"
        autoFocus
        value={address}
        aria-invalid={error ? true : undefined}
        onKeyDown={cancelByKey}
        onChange={({ target }) => {
          setAddress(target.value)
          setError('')
        }}
      />
      <Button type="submit" variant="primary">
        Apply link
      </Button>
      {hasLink && <Button onClick={removeLink}>Remove link</Button>}
      <Button variant="ghost" onClick={cancel}>
        Cancel
      </Button>
      {error && <span role="alert">{error}</span>}
    </form>
  )
}

/** The form hangs from the toolbar, but below the words that it is about where it would lie on them. */
function uncoverSelection(form: HTMLElement, { state, view }: Editor) {
  const { top, bottom, height } = form.getBoundingClientRect()
  const start = view.coordsAtPos(state.selection.from).top
  const end = view.coordsAtPos(state.selection.to).bottom
  if (end <= top || start >= bottom || end + GAP + height > window.innerHeight) return
  form.style.marginTop = `${(end + GAP - top) / pageZoom()}px`
}
