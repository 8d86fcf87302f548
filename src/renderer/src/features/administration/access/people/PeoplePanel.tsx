/*
 * Searches people page by page and, for somebody with the view_access capability, opens one
 * person's access above the search. The panel owns a single piece of state, the subject id being
 * inspected: a row in the search sets it through onInspect, and closing the details sets it back
 * to null. While details are open the search is hidden instead of unmounted, so the typed query in
 * its state is still there afterwards.
 */
import { Activity, type FormEvent, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { useLocation } from '@renderer/kit/router/Router'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PersonRow } from '@renderer/kit/settings/PersonRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useAccessProfile } from '../../knownAccess'
import { useAccessApi } from '../useAccessApi'
import { SubjectAccessDetails } from './SubjectAccessDetails'

/** Everybody here may look people up; what somebody may do is shown only with "View Access". */
export function PeoplePanel() {
  const { capabilities } = useAccessProfile()
  const mayInspect = capabilities.includes('view_access')
  const asked = new URLSearchParams(useLocation().search).get('subject')
  // The address gives only the first value: a later change of its subject parameter does not
  // switch the person while the panel stays mounted.
  const [subjectId, inspect] = useState(asked)
  // The capability is checked here as well as on the buttons, because a subject in the address
  // would otherwise open details without any click.
  const isInspecting = mayInspect && subjectId !== null
  return (
    <SettingsGroup
      title="People access"
      isFirst
      caption="Identity search is separate from access inspection. Only View Access shows another person's Roles, capabilities, and accessible Spaces."
    >
      {isInspecting && <SubjectAccessDetails subjectId={subjectId} onClose={() => inspect(null)} />}
      {/* People come back to what they had searched for. */}
      <Activity mode={isInspecting ? 'hidden' : 'visible'}>
        <PeopleSearch onInspect={mayInspect ? inspect : null} />
      </Activity>
    </SettingsGroup>
  )
}

/**
 * A null onInspect means that no row offers "View access". A row without a subject_id gets the
 * "Identity only" note too, since there is nothing to ask the access lookup for.
 */
function PeopleSearch({ onInspect }: { onInspect: ((subjectId: string) => void) | null }) {
  const api = useAccessApi()
  const { revision } = useAccessProfile()
  const [query, setQuery] = useState('')
  const people = usePagedList((page) => api.listPeople(page), {
    // Rows are told apart by the person's id; subject_id cannot serve, as it may be empty.
    idOf: ({ id }) => id,
    query,
    revision,
    remembered: 'people',
  })

  function search(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew, losing the
    // state of the panel.
    event.preventDefault()
    people.search(query)
  }

  return (
    <>
      <form className="settings-list-tools" onSubmit={search}>
        <SearchField label="Search people" value={query} onChange={setQuery} />
        <Button size="md" type="submit" waiting={people.isLoading}>
          Search
        </Button>
      </form>
      <ul className="settings-rows" aria-label="People" aria-busy={people.isLoading}>
        {people.items.map(({ email, full_name, id, subject_id }) => (
          <PersonRow key={id} name={full_name} email={email}>
            {subject_id && onInspect ? (
              <Button variant="ghost" onClick={() => onInspect(subject_id)}>
                View access
              </Button>
            ) : (
              <span className="settings-row-note">Identity only</span>
            )}
          </PersonRow>
        ))}
      </ul>
      <ListRest
        {...people}
        error={people.error && formatLoomwellError(people.error)}
        hasItems={people.items.length > 0}
        hasMore={people.nextOffset !== null}
        texts={{
          loading: 'Loading access…',
          empty: 'No active people found.',
          more: 'Load more people',
          retry: 'Retry access lookup',
        }}
        onLoadMore={people.loadMore}
        onRetry={people.refresh}
      />
    </>
  )
}
