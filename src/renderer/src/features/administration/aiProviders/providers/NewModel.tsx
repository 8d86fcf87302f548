import { type FormEvent, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'

interface NewModelProps {
  isSaving?: boolean
  /** Resolves with whether the model is there now: else what was typed stays. */
  onAdd(modelId: string): boolean | Promise<boolean>
}

export function NewModel({ isSaving = false, onAdd }: NewModelProps) {
  const [typed, setTyped] = useState('')
  const modelId = typed.trim()

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (modelId && !isSaving && (await onAdd(modelId))) setTyped('')
  }
  return (
    <form className="ai-model-new" onSubmit={(event) => void submit(event)}>
      <input
        className="text-input text-input--md"
        aria-label="New model ID"
        placeholder="Enter another model ID"
        autoComplete="off"
        spellCheck={false}
        readOnly={isSaving}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <Button type="submit" size="md" loading={isSaving} waiting={!modelId}>
        Add model
      </Button>
    </form>
  )
}
