import { type KeyboardEvent, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { isComposing } from '@renderer/kit/lib/isComposing'

/** A deleted model takes its button along, and at the next one another press would delete another model. */
export const focusNewModel = (deleteButton: Element) =>
  deleteButton.closest('.ai-models')?.querySelector<HTMLElement>('.text-input')?.focus()

interface NewModelProps {
  isSaving: boolean
  /** It is this model that is being saved. */
  isAdding?: boolean
  /** Those that cannot be added once more. */
  listed?: readonly string[]
  /** Resolves with whether the model is there now: else what was typed stays. */
  onAdd(modelId: string): boolean | Promise<boolean>
}

export function NewModel({ isSaving, isAdding, listed = [], onAdd }: NewModelProps) {
  const [typed, setTyped] = useState('')
  const modelId = typed.trim()
  const isListed = listed.includes(modelId)
  const canAdd = modelId !== '' && !isListed && !isSaving

  async function add() {
    if (canAdd && (await onAdd(modelId))) setTyped('')
  }
  /** It may stand in a form, which is not to be sent by it. */
  function addByEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter' || isComposing(event)) return
    event.preventDefault()
    void add()
  }
  return (
    <div className="ai-model-new">
      <input
        className="text-input text-input--md"
        aria-label="New model ID"
        placeholder="Enter another model ID"
        autoComplete="off"
        spellCheck={false}
        readOnly={isSaving}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={addByEnter}
      />
      <Button
        size="md"
        loading={isAdding}
        disabled={
          isListed ? 'This model is in the list already.' : !modelId && 'Enter a model ID first.'
        }
        waiting={isSaving}
        onClick={() => void add()}
      >
        Add model
      </Button>
    </div>
  )
}
