import { Check, Pencil, X } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { TextField } from '@renderer/kit/controls/TextField'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'

interface ApplicationTitleProps {
  title: string
  /** Fails when the pin keeps its name. */
  onRename(title: string): Promise<unknown>
}

/** What a person calls a pinned application. */
export function ApplicationTitle({ title, onRename }: ApplicationTitleProps) {
  const [isRenaming, setIsRenaming] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const wasRenaming = useRef(false)
  useEffect(() => {
    if (wasRenaming.current && !isRenaming) button.current?.focus()
    wasRenaming.current = isRenaming
  }, [isRenaming])
  if (isRenaming)
    return <RenameForm title={title} onRename={onRename} onEnd={() => setIsRenaming(false)} />
  return (
    <>
      <h2 title={title}>{title}</h2>
      <Tooltip text="Rename application">
        <IconButton
          ref={button}
          variant="borderless"
          size="sm"
          aria-label="Rename application"
          onClick={() => setIsRenaming(true)}
        >
          <Pencil />
        </IconButton>
      </Tooltip>
    </>
  )
}

function RenameForm({ title, onRename, onEnd }: ApplicationTitleProps & { onEnd(): void }) {
  /** The change shows everywhere at once, also while it may still fail. */
  const [before] = useState(title)
  const [value, setValue] = useState(title)
  const [error, setError] = useState('')
  const [isSaving, setIsSaving] = useState(false)

  async function submit(event: FormEvent) {
    event.preventDefault()
    const next = value.trim()
    if (!next || next === before) return onEnd()
    setError('')
    setIsSaving(true)
    try {
      await onRename(next)
      onEnd()
    } catch (failure) {
      setError(formatLoomwellError(failure))
      setIsSaving(false)
    }
  }

  return (
    <form className="reader-rename" onSubmit={(event) => void submit(event)}>
      <TextField
        label={`Rename ${before}`}
        hideLabel
        autoFocus
        value={value}
        disabled={isSaving}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setValue(target.value)}
        onKeyDown={({ key }) => key === 'Escape' && onEnd()}
      />
      <IconButton
        type="submit"
        variant="borderless"
        size="sm"
        aria-label="Save name"
        title="Save name"
        disabled={isSaving}
      >
        <Check />
      </IconButton>
      <IconButton
        variant="borderless"
        size="sm"
        aria-label="Cancel rename"
        title="Cancel rename"
        disabled={isSaving}
        onClick={onEnd}
      >
        <X />
      </IconButton>
      {error && <span role="alert">{error}</span>}
    </form>
  )
}
