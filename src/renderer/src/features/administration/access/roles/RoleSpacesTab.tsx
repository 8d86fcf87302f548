/*
 * Filters and pages the Space grants of a Role that is already loaded, and opens the editing
 * dialog over them. The list shows the Role as it was read, while the dialog gets the draft with
 * the pending edits applied. Those edits live in the shared roles place: each change in the dialog
 * is captured there as a difference from the Role and comes back through the detail as a new
 * draft.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import type { AccessRole } from '@renderer/services/loomwell/access/accessRecords'
import { useAccessChangesState } from '../accessChangesContext'
import { useAccessPlaces } from '../places'
import { levelName } from '../review/previewRows'
import { captureSpaces, hasEdits } from './roleEdits'
import { RoleSpacesDialog } from './RoleSpacesDialog'
import type { RoleDetailState } from './useRoleDetail'
import type { RoleReview } from './useRoleReview'

const PAGE = 10

interface RoleSpacesTabProps {
  role: AccessRole
  detail: RoleDetailState
  review: RoleReview
}

/** The Spaces that a Role opens. */
export function RoleSpacesTab({ role, detail, review }: RoleSpacesTabProps) {
  const { roles: place } = useAccessPlaces()
  const edits = useStore(place, (state) => state.edits)
  // While a review is open the dialog is not rendered, but its edits stay in the place, so it can
  // come back with them.
  const isReviewed = useAccessChangesState((state) => state.review !== null)
  const [filter, setFilter] = useState('')
  const [chosenPage, setChosenPage] = useState(0)
  const isWanted = textFinder(filter)
  const found = role.spaces.filter(({ name }) => isWanted(name))
  const pages = Math.ceil(found.length / PAGE)
  // The chosen page can outlive the list that it was chosen for, so it is held within what exists
  // now. With 12 matches there are 2 pages, and a chosenPage of 4 becomes 1. With no match, pages
  // - 1 is -1 and the outer Math.max lifts it to 0.
  const page = Math.max(0, Math.min(chosenPage, pages - 1))

  return (
    <>
      <div className="settings-list-tools">
        <SearchField
          label="Filter selected Spaces"
          clearLabel="Clear selected Spaces filter"
          value={filter}
          onChange={(text) => {
            setFilter(text)
            // Another filter gives another list, so reading starts at its beginning and not
            // somewhere in the middle.
            setChosenPage(0)
          }}
        />
      </div>
      <ul className="role-spaces">
        {found.slice(page * PAGE, (page + 1) * PAGE).map(({ level, name, space_id }) => (
          <li key={space_id}>
            {name}
            <span>{levelName(level)}</span>
          </li>
        ))}
      </ul>
      {found.length === 0 && (
        <p className="settings-empty">
          {role.spaces.length > 0 ? 'No selected Spaces match this filter.' : 'No Space grants.'}
        </p>
      )}
      {pages > 1 && (
        <div className="page-turner">
          <Button
            disabled={page === 0 && 'This is the first page.'}
            onClick={() => setChosenPage(page - 1)}
          >
            Previous Spaces
          </Button>
          <span>
            Page {page + 1} of {pages}
          </span>
          <Button
            disabled={page === pages - 1 && 'This is the last page.'}
            onClick={() => setChosenPage(page + 1)}
          >
            Next Spaces
          </Button>
        </div>
      )}
      {edits?.roleId === role.id && edits.section === 'spaces' && !isReviewed && (
        <RoleSpacesDialog
          roleName={role.name}
          spaces={detail.draft?.spaces ?? role.spaces}
          hasChanges={hasEdits(edits)}
          review={review}
          onChange={(spaces) => place.setState({ edits: captureSpaces(edits, role, spaces) })}
        />
      )}
    </>
  )
}
