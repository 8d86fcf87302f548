/*
 * Lets somebody search for people and choose one to propose for a Role. A submitted search hands
 * the typed text to the paged list, whose rows are then reduced to people with an access identity.
 * Pressing the button of a row passes the person and their subject id to onChoose; the dialog
 * itself proposes and saves nothing. The caller decides through isBlocked which row has its button
 * off, and it is also the caller that closes the dialog after a choice.
 */
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PersonRow } from '@renderer/kit/settings/PersonRow'
import type { AccessPerson } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useAccessApi } from '../useAccessApi'
import './RoleDialogs.css'

/** Why the buttons of somebody's own row are off. */
export const OWN_MEMBERSHIP = 'You cannot change your own membership of this Role.'

interface AddPeopleDialogProps {
  roleName: string
  isBlocked(subjectId: string): boolean
  onClose(): void
  onChoose(person: AccessPerson, subjectId: string): void
}

/** Finds somebody to let into a Role. Nothing happens before the review that follows. */
export function AddPeopleDialog(props: AddPeopleDialogProps) {
  const { roleName, isBlocked, onClose, onChoose } = props
  const api = useAccessApi()
  const [query, setQuery] = useState('')
  // A blank query is answered here with an empty list and no request, so opening the dialog does
  // not list everybody. The text is trimmed for the request, so " ann " asks for "ann".
  const people = usePagedList(
    async ({ offset, q }) => (q.trim() ? api.listPeople({ offset, q: q.trim() }) : { items: [] }),
    { idOf: ({ id }) => id, query },
  )
  // This reads the query that the list reports, not the text in the field. Until there is one,
  // hasItems is passed as true below, so ListRest is not told that nothing was found before
  // anybody has searched.
  const hasSearched = people.shown.q.trim() !== ''
  const found = people.items.flatMap(({ subject_id, ...person }) =>
    // Whoever has no identity in the management of access can have no Role.
    subject_id ? [{ ...person, subject_id }] : [],
  )

  // Without preventDefault the browser would submit the form itself and reload the page. Text of
  // nothing but spaces starts no search.
  function search(event: FormEvent) {
    event.preventDefault()
    if (query.trim()) people.search(query)
  }

  return (
    <AppModal
      ariaLabel="Add people to Role"
      title={`Add people to ${roleName}`}
      closeLabel="Close add people"
      className="add-people"
      onClose={onClose}
    >
      <form
        className="settings-list-tools"
        aria-label={`Search people to add to ${roleName}`}
        onSubmit={search}
      >
        <SearchField
          autoFocus
          label="Search people to add"
          placeholder="Search by name or email"
          value={query}
          onChange={setQuery}
        />
        <Button
          size="md"
          type="submit"
          disabled={!query.trim() && 'Enter a name or an email address first.'}
        >
          Search
        </Button>
      </form>
      <ul className="settings-rows" aria-label="People" aria-busy={people.isLoading}>
        {found.map(({ subject_id, ...person }) => (
          <PersonRow key={person.id} name={person.full_name} email={person.email}>
            <Button
              disabled={isBlocked(subject_id) && OWN_MEMBERSHIP}
              onClick={() => onChoose(person, subject_id)}
            >
              Review addition
            </Button>
          </PersonRow>
        ))}
      </ul>
      <ListRest
        {...people}
        isLoading={people.isLoading && query.trim() !== ''}
        error={people.error && formatLoomwellError(people.error)}
        hasItems={found.length > 0 || !hasSearched}
        hasMore={people.nextOffset !== null}
        texts={{
          loading: 'Searching people…',
          empty: 'No people found. Try another name or email.',
          more: 'Load more people',
        }}
        onLoadMore={people.loadMore}
        onRetry={people.refresh}
      />
    </AppModal>
  )
}
