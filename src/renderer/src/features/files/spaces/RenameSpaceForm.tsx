import { Check, Folder, X } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, useId, useState } from 'react'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'
import { rowOfSpace } from './spaceRow'
import { changeSpace, refusedName } from './spaceChanges'

interface RenameSpaceFormProps {
  connection: Connection
  space: KnowledgeFolder
  tree: SpacesTree
  onClose(): void
}

/** Stands over the row of the Space. */
export function RenameSpaceForm({ connection, space, tree, onClose }: RenameSpaceFormProps) {
  const [name, setName] = useState(space.name)
  const [error, setError] = useState('')
  const [isSaving, setIsSaving] = useState(false)
  const errorId = useId()
  useFocusReturn(() => rowOfSpace(space).current)
  usePageEscape(onClose)

  async function rename(event: FormEvent) {
    event.preventDefault()
    if (isSaving) return
    const refusal = refusedName(name, 'Enter a folder name.')
    setError(refusal)
    if (refusal) return
    setIsSaving(true)
    try {
      await changeSpace(connection, tree, (client) =>
        client.renameKnowledgeFolder(space.id, name.trim()),
      )
      onClose()
    } catch (failure) {
      setError(formatLoomwellError(failure))
      setIsSaving(false)
    }
  }

  /** The keys of the field move nothing in the tree around it. */
  function handleKey(event: KeyboardEvent) {
    event.stopPropagation()
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) onClose()
  }

  return (
    <form
      className="space-rename"
      // The system's menu pastes a name; that of the row has nothing for it.
      onContextMenu={(event) => event.stopPropagation()}
      onKeyDown={handleKey}
      onSubmit={(event) => void rename(event)}
    >
      <Folder />
      <input
        className="text-input"
        aria-label="Folder name"
        aria-invalid={error !== ''}
        aria-describedby={error ? errorId : undefined}
        autoComplete="off"
        autoFocus
        readOnly={isSaving}
        spellCheck={false}
        value={name}
        onChange={({ target }) => {
          setName(target.value)
          setError('')
        }}
        onFocus={({ target }) => target.select()}
      />
      <IconButton
        type="submit"
        variant="borderless"
        size="xs"
        aria-label="Save folder name"
        title="Save folder name"
        disabled={isSaving}
      >
        {isSaving ? <Spinner /> : <Check />}
      </IconButton>
      <IconButton
        variant="borderless"
        size="xs"
        aria-label="Cancel"
        title="Cancel"
        onClick={onClose}
      >
        <X />
      </IconButton>
      {error && (
        <FormMessage id={errorId} className="space-rename-error" role="alert">
          {error}
        </FormMessage>
      )}
    </form>
  )
}
