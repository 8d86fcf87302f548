/*
 * Asks for the name of a new or existing Role and, where required, for the Spaces it is limited
 * to. The presence of name decides between creating and renaming. Submitting hands the trimmed
 * name and the ids of the chosen Spaces to onReview; the caller does the work and returns its
 * state through isBusy and error. The chosen Spaces are held by the dialog, not by the list that
 * offers them.
 */
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { TextField } from '@renderer/kit/controls/TextField'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PageTurner } from '@renderer/kit/settings/PageTurner'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import type { AccessSpace } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useAccessApi } from '../useAccessApi'
import './RoleDialogs.css'

interface RoleNameDialogProps {
  /** The present name, where there is one. */
  name?: string
  /** Whoever may not manage every Role makes one for Spaces of theirs. */
  requireScope?: boolean
  isBusy: boolean
  error: string
  onClose(): void
  onReview(name: string, spaceIds: string[]): void
}

export function RoleNameDialog(props: RoleNameDialogProps) {
  const { name, requireScope = false, isBusy, error, onClose, onReview } = props
  // The name is read for the first render only. A later change of the prop does not overwrite what
  // somebody is typing.
  const [typed, setTyped] = useState(name ?? '')
  const [scope, setScope] = useState<readonly AccessSpace[]>([])
  const title = name === undefined ? 'Create Role' : 'Rename Role'
  const newName = typed.trim()
  // Compared after trimming, so " Editors " is no change from "Editors". When creating, name is
  // undefined and this is true even for an empty field; the check for a problem stops that case.
  const isChanged = newName !== name
  // Holds the reason for not submitting, or false when there is none. Only spaces give 'Enter a
  // name first.'; "Editors" with requireScope and no Space chosen gives the second text; "Editors"
  // without requireScope gives false.
  const problem = newName
    ? requireScope && scope.length === 0 && 'Choose at least one Space first.'
    : 'Enter a name first.'

  // Pressing Enter in the name field can submit the form as well, so the conditions that the
  // button shows are checked again here. A second submit while busy is dropped.
  function submit(event: FormEvent) {
    event.preventDefault()
    if (isChanged && !problem && !isBusy)
      onReview(
        newName,
        scope.map(({ id }) => id),
      )
  }

  // While the proposal is being prepared, closing does nothing, so the dialog stays to show how it
  // ended.
  return (
    <AppModal ariaLabel={title} title={title} onClose={isBusy ? () => {} : onClose}>
      <form className="role-dialog" onSubmit={submit}>
        <TextField
          autoFocus
          required
          label="Role name"
          placeholder="Role name"
          maxLength={128}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        {requireScope && <ScopeChoice scope={scope} onChange={setScope} />}
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <div className="app-modal-actions">
          <Button waiting={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <SaveButton type="submit" isSaving={isBusy} isChanged={isChanged} problem={problem}>
            Review Role
          </SaveButton>
        </div>
      </form>
    </AppModal>
  )
}

interface ScopeChoiceProps {
  scope: readonly AccessSpace[]
  onChange(scope: readonly AccessSpace[]): void
}

/** What was chosen stays chosen while somebody turns pages or searches for more. */
function ScopeChoice({ scope, onChange }: ScopeChoiceProps) {
  // The list holds one page at a time, while scope belongs to the dialog above. That is why a
  // chosen Space that is no longer listed stays in the line of selected names at the end.
  const api = useAccessApi()
  const [query, setQuery] = useState('')
  const spaces = usePagedList((page) => api.listSpaces({ ...page, grantableOnly: true }), {
    idOf: ({ id }) => id,
    query,
  })
  // Compared by id, because the same Space may arrive as a new object when a page is loaded again.
  const isChosen = ({ id }: AccessSpace) => scope.some((each) => each.id === id)
  return (
    <div className="role-scope">
      <SearchField label="Search managed Space scope" value={query} onChange={setQuery} />
      <ul>
        {spaces.items.map((space) => (
          <li key={space.id}>
            <label>
              <input
                type="checkbox"
                checked={isChosen(space)}
                onChange={() =>
                  onChange(
                    isChosen(space) ? scope.filter(({ id }) => id !== space.id) : [...scope, space],
                  )
                }
              />
              {space.name}
            </label>
          </li>
        ))}
      </ul>
      <ListRest
        {...spaces}
        error={spaces.error && formatLoomwellError(spaces.error)}
        hasItems={spaces.items.length > 0}
        texts={{
          loading: 'Loading managed Spaces…',
          empty: 'No managed Spaces found.',
          retry: 'Retry scope search',
        }}
        onRetry={spaces.refresh}
      />
      <PageTurner {...spaces} previous="Previous scope Spaces" next="Next scope Spaces" />
      {scope.length > 0 && <p>Selected scope: {scope.map(({ name }) => name).join(', ')}</p>}
    </div>
  )
}
