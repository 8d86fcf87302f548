/*
 * Shows the form that makes a top-level Space and closes once the request has succeeded. The name
 * is checked here first; then changeSpace runs the request and is given the tree as well. One
 * error text serves both a refused name and a failed request, and typing or turning the switch
 * clears it. While the request runs, the fields are disabled and the dialog gets no onClose, so
 * its outcome is not lost.
 */
import { FolderPlus } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useAuth } from '@renderer/features/signIn'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { TextField } from '@renderer/kit/controls/TextField'
import type { SpaceAudience } from '@renderer/services/loomwell/knowledge/spaces'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'
import './CreateSpaceDialog.css'
import { changeSpace, EMPTY_SPACE_NAME, refusedName } from './spaceChanges'

/**
 * The text below the switch, for the audience that would be sent right now.
 */
const AUDIENCES: Record<SpaceAudience, string> = {
  members: 'Only people explicitly added to this Space can access it. You’ll be its Admin.',
  deployment:
    'Every active user in this Deployment can read this Space, including users added later.',
}

interface CreateSpaceDialogProps {
  connection: Connection
  tree: SpacesTree
  onClose(): void
}

/** Makes a Space: people choose its name, and whom it is for. */
export function CreateSpaceDialog({ connection, tree, onClose }: CreateSpaceDialogProps) {
  const { publicSpacesEnabled } = useAuth().authRuntimeConfig
  const [name, setName] = useState('')
  // Starts as false, so where public Spaces are enabled a new Space is for everyone unless the
  // switch is turned.
  const [isPrivate, setIsPrivate] = useState(false)
  const [error, setError] = useState('')
  const [isCreating, setIsCreating] = useState(false)
  // Worked out on each render from both values. Without public Spaces it is 'members' even while
  // isPrivate is still false, and the switch, which shows this value, stands at private.
  const audience = isPrivate || !publicSpacesEnabled ? 'members' : 'deployment'

  async function create(event: FormEvent) {
    event.preventDefault()
    // A submit while one is under way is dropped, or the same Space would be asked for twice.
    if (isCreating) return
    const refusal = refusedName(name, EMPTY_SPACE_NAME)
    // An empty refusal means that the name will do, so this also clears the error of an earlier
    // attempt.
    setError(refusal)
    if (refusal) return
    setIsCreating(true)
    try {
      // Spaces around the name are cut off only here: " Notes " stays as typed in the field and is
      // sent as "Notes".
      await changeSpace(connection, tree, (client) =>
        client.createKnowledgeFolder(name.trim(), audience),
      )
      onClose()
    } catch (failure) {
      setError(formatLoomwellError(failure))
      // Only a failure gives the form back, with name and audience as they were. After a success
      // it stays locked until the dialog is gone.
      setIsCreating(false)
    }
  }

  return (
    <AppModal
      ariaLabel="Create Space"
      title="Create Space"
      icon={<FolderPlus />}
      description="Create a top-level space for your knowledge."
      closeOnBackdrop
      onClose={isCreating ? undefined : onClose}
    >
      <form className="create-space" noValidate onSubmit={(event) => void create(event)}>
        <TextField
          label="Name"
          placeholder="Space name"
          autoComplete="off"
          autoFocus
          required
          aria-invalid={error === EMPTY_SPACE_NAME || undefined}
          disabled={isCreating}
          value={name}
          onChange={({ target }) => {
            setName(target.value)
            // Takes away aria-invalid too, which is set only while the error is the one for an
            // empty name.
            setError('')
          }}
        />
        <fieldset disabled={isCreating}>
          <legend className="field-label">Audience</legend>
          <div className="create-space-audience">
            <span>Private</span>
            <SlideToggle
              label="Private space"
              checked={audience === 'members'}
              disabled={!publicSpacesEnabled && 'Public Spaces require a newer server.'}
              waiting={isCreating}
              onChange={(next) => {
                setIsPrivate(next)
                setError('')
              }}
            />
          </div>
          <p>{AUDIENCES[audience]}</p>
        </fieldset>
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <div className="app-modal-actions">
          <Button waiting={isCreating} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="primary" loading={isCreating}>
            Create Space
          </Button>
        </div>
      </form>
    </AppModal>
  )
}
