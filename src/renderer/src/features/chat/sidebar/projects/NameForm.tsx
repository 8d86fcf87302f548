import { Check, X } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import './NameForm.css'

interface NameFormProps {
  label: string
  placeholder?: string
  /** The name so far. */
  initial?: string
  /** What people read who send it empty. */
  emptyMessage: string
  /** Nothing can be saved for the moment. */
  disabled: boolean
  /** A failure is shown in the form, which keeps the text. */
  onSubmit(name: string): Promise<void>
  onClose(): void
}

/** Names a project or a chat, in the row where the name will stand. */
export function NameForm({
  label,
  placeholder,
  initial = '',
  emptyMessage,
  disabled,
  onSubmit,
  onClose,
}: NameFormProps) {
  const input = useRef<HTMLInputElement>(null)
  const [name, setName] = useState(initial)
  const [error, setError] = useState('')
  const [isSaving, setIsSaving] = useState(false)

  useEffect(() => input.current?.select(), [])

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!name.trim()) return setError(emptyMessage)
    setError('')
    setIsSaving(true)
    try {
      await onSubmit(name.trim())
      onClose()
    } catch (failure) {
      setError(formatLoomwellError(failure))
      setIsSaving(false)
    }
  }

  function closeByKey(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.preventDefault()
    onClose()
  }

  return (
    <form className="name-form" onSubmit={submit} onKeyDown={closeByKey}>
      <div className="name-form-row">
        <input
          ref={input}
          aria-label={label}
          aria-invalid={error ? true : undefined}
          placeholder={placeholder}
          value={name}
          // What somebody types while the window is busy must not be lost.
          readOnly={isSaving}
          onChange={({ target }) => setName(target.value)}
        />
        <IconButton
          type="submit"
          variant="borderless"
          size="xs"
          aria-label="Save"
          disabled={disabled || isSaving}
        >
          {isSaving ? <Spinner /> : <Check />}
        </IconButton>
        <IconButton variant="borderless" size="xs" aria-label="Cancel" onClick={onClose}>
          <X />
        </IconButton>
      </div>
      {error && <FormMessage role="alert">{error}</FormMessage>}
    </form>
  )
}
