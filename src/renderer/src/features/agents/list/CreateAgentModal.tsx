/*
 * Renders a modal form whose three text fields live in drafts, and hands the result to the
 * caller's onCreate. The drafts are the values the form edits, while the saving flag and the error
 * text come in as props. Submitting waits for the boolean from onCreate; only true empties the
 * drafts and closes the modal.
 */
import type { FormEvent } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { TextArea, TextField } from '@renderer/kit/controls/TextField'
import { useDraft } from '@renderer/services/drafts/useDraft'
import type { NewAgent } from '@renderer/services/loomwell/agents/agentCatalogClient'
import './CreateAgentModal.css'

interface CreateAgentModalProps {
  isSaving: boolean
  /** Why the last attempt has failed. */
  error: string
  onClose(): void
  /** Resolves with whether there is a new agent. */
  onCreate(agent: NewAgent): Promise<boolean>
}

/** Asks for what a new agent starts with. What was typed stays until it is used or emptied. */
export function CreateAgentModal({ isSaving, error, onClose, onCreate }: CreateAgentModalProps) {
  const [name, writeName] = useDraft('agent-create:name')
  const [description, writeDescription] = useDraft('agent-create:description')
  const [instructions, writeInstructions] = useDraft('agent-create:instructions')

  async function submit(event: FormEvent) {
    event.preventDefault()
    // A name of spaces only trims to an empty string and stops here. The isSaving check keeps a
    // second submit from starting another creation while one is running.
    if (!name.trim() || isSaving) return
    const trimmed = description.trim()
    // A blank description trims to '', and spreading that adds nothing, so the key is left out
    // instead of being sent empty. Instructions go as typed, untrimmed.
    const isCreated = await onCreate({
      name: name.trim(),
      ...(trimmed && { description: trimmed }),
      instructions,
      model_policy: { mode: 'inherit_default' },
      thinking_policy: { mode: 'inherit' },
    })
    // After a failure the drafts and the modal stay, so the typed text can be sent again.
    if (!isCreated) return
    for (const write of [writeName, writeDescription, writeInstructions]) write('')
    onClose()
  }

  // While saving, the modal gets no onClose, so it can't be dismissed through that before the
  // outcome is known.
  return (
    <AppModal
      ariaLabel="Create agent"
      title="Create agent"
      closeLabel="Cancel create agent"
      className="create-agent"
      onClose={isSaving ? undefined : onClose}
    >
      <form onSubmit={(event) => void submit(event)}>
        <TextField
          label="Name"
          required
          autoFocus
          value={name}
          onChange={({ target }) => writeName(target.value)}
        />
        <TextField
          label="Description"
          value={description}
          onChange={({ target }) => writeDescription(target.value)}
        />
        <TextArea
          label="Instructions"
          required
          value={instructions}
          onChange={({ target }) => writeInstructions(target.value)}
        />
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <div className="app-modal-actions">
          <Button waiting={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="primary" loading={isSaving}>
            Create draft
          </Button>
        </div>
      </form>
    </AppModal>
  )
}
