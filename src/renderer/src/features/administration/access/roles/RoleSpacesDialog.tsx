/*
 * Edits which Spaces a Role opens and at what level. The dialog holds nothing but the search text:
 * the grants come in as spaces, and a change sends a complete new list to onChange. Rows join the
 * Spaces found on the server with those already granted. Proposing, discarding, the obstacle and
 * the busy state belong to the review, and closing the dialog in any way discards the edits.
 */
import { useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { pressable } from '@renderer/kit/controls/pressable'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { Select } from '@renderer/kit/controls/Select'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PageTurner } from '@renderer/kit/settings/PageTurner'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import type { AccessSpace } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { SPACE_LEVELS } from '../spaceLevels'
import { useAccessApi } from '../useAccessApi'
import './RoleDialogs.css'
import type { RoleSpace } from './roleEdits'
import { RoleEditsNotice } from './RoleEditsNotice'
import type { RoleReview } from './useRoleReview'

interface RoleSpacesDialogProps {
  roleName: string
  /** What the Role would open. */
  spaces: readonly RoleSpace[]
  /**
   * Passed in because the dialog knows the pending grants but not the saved ones to compare them
   * with.
   */
  hasChanges: boolean
  review: RoleReview
  onChange(spaces: readonly RoleSpace[]): void
}

/** The Spaces that were found, and those that are chosen whatever was searched for. */
function rowsOf(found: readonly AccessSpace[], chosen: readonly RoleSpace[], query: string) {
  const isWanted = textFinder(query)
  // A Map keeps the order of insertion and one row for an id. With A and B found and B and C
  // granted, the rows are A, B, C: granted Spaces beyond the found page follow at the end, and B
  // keeps the name from the search.
  const rows = new Map<string, string>()
  for (const { id, name } of found) rows.set(id, name)
  for (const { space_id, name } of chosen) {
    if (!rows.has(space_id)) rows.set(space_id, name)
  }
  // The filter covers found and granted Spaces alike, so a grant whose name does not match the
  // query leaves the rows. It stays in the list of grants, since rows are for display and are not
  // what gets proposed.
  return [...rows].filter(([, name]) => isWanted(name))
}

export function RoleSpacesDialog(props: RoleSpacesDialogProps) {
  const { roleName, spaces, hasChanges, review, onChange } = props
  const api = useAccessApi()
  const [query, setQuery] = useState('')
  // grantableOnly narrows the search, so a granted Space may be missing from the answer. rowsOf
  // adds it from the grants, which lets somebody still see and remove it.
  const list = usePagedList(
    ({ offset, q }) =>
      api.listSpaces({ q: q.trim().toLocaleLowerCase(), offset, grantableOnly: true }),
    { idOf: ({ id }) => id, query },
  )
  const rows = rowsOf(list.items, spaces, query)
  const isBusy = review.isBusy
  const title = `Edit Space access for ${roleName}`

  // Closing and Cancel both lead to review.discard. While the review is busy, closing does
  // nothing, so edits are not dropped in the middle of a proposal.
  return (
    <AppModal
      ariaLabel={title}
      title={title}
      closeLabel="Close Space access editor"
      className="role-spaces-dialog"
      onClose={isBusy ? () => {} : review.discard}
    >
      <RoleEditsNotice
        {...review}
        text="Pending edits need a re-review against current access before they can be submitted."
      />
      <SearchField
        autoFocus
        label="Search Spaces"
        clearLabel="Clear Space search"
        value={query}
        onChange={setQuery}
      />
      <ul aria-busy={list.isLoading}>
        {rows.map(([id, name]) => (
          <SpaceGrant
            key={id}
            id={id}
            name={name}
            spaces={spaces}
            isBusy={isBusy || list.isLoading}
            onChange={onChange}
          />
        ))}
      </ul>
      <ListRest
        {...list}
        error={list.error && formatLoomwellError(list.error)}
        hasItems={rows.length > 0}
        texts={{
          loading: 'Loading Spaces…',
          empty: 'No Spaces found.',
          retry: 'Retry Space search',
        }}
        onRetry={list.refresh}
      />
      <PageTurner {...list} previous="Previous Spaces" next="Next Spaces" />
      <div className="app-modal-actions">
        <Button waiting={isBusy} onClick={review.discard}>
          Cancel
        </Button>
        <SaveButton
          isSaving={isBusy}
          isChanged={hasChanges}
          problem={review.obstacle}
          onClick={review.propose}
        >
          Review changes
        </SaveButton>
      </div>
    </AppModal>
  )
}

interface SpaceGrantProps {
  id: string
  name: string
  spaces: readonly RoleSpace[]
  isBusy: boolean
  onChange(spaces: readonly RoleSpace[]): void
}

/**
 * Draws one Space with its checkbox and, once granted, its level. Ticking appends a grant as
 * 'reader'; unticking passes on the other grants. Since onChange takes the whole list, the row
 * needs all grants and not just its own.
 */
function SpaceGrant({ id, name, spaces, isBusy, onChange }: SpaceGrantProps) {
  const grant = spaces.find(({ space_id }) => space_id === id)
  // Compares by reference, which works because grant was taken from this same array. Without a
  // grant this equals the full list, and the checkbox then appends to spaces instead.
  const others = spaces.filter((each) => each !== grant)
  // Looking the level up in SPACE_LEVELS leaves it undefined both without a grant and for a level
  // that is not among the options. In the second case the box is ticked but no Select appears, so
  // the Select is not given a value it cannot show. Changing the level replaces that grant in
  // place and keeps the order of the others.
  const level = SPACE_LEVELS.find(({ value }) => value === grant?.level)?.value
  return (
    <li>
      <label>
        <input
          type="checkbox"
          aria-label={`Grant access to ${name}`}
          checked={grant !== undefined}
          onChange={() =>
            onChange(grant ? others : [...spaces, { space_id: id, name, level: 'reader' }])
          }
          {...pressable({ waiting: isBusy })}
        />
        {name}
      </label>
      {level && (
        <Select
          appearance="plain"
          aria-label={`Access for ${name}`}
          value={level}
          options={SPACE_LEVELS}
          waiting={isBusy}
          onChange={(next) =>
            onChange(spaces.map((each) => (each === grant ? { ...each, level: next } : each)))
          }
        />
      )}
    </li>
  )
}
