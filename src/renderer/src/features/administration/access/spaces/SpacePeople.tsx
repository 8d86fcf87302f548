/*
 * Lists the people with direct access to a Space and lets a manager grant, change or remove it.
 * SpacePeople switches between the direct assignments and a people search, and both views end in
 * PeopleRows, which turns a choice into a proposal. The search joins its results with the
 * assignments loaded so far, and loads more of them while somebody's access is still undecided. A
 * change that has just been applied comes back through lastChange and puts its person at the top
 * of the direct list.
 */
import { useEffect, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { choiceOf } from '@renderer/kit/controls/choiceOf'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { Select } from '@renderer/kit/controls/Select'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PersonRow } from '@renderer/kit/settings/PersonRow'
import type {
  AccessPerson,
  SpaceAccessLevel,
  SpaceAssignment,
} from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useAccessProfile } from '../../knownAccess'
import { useAccessChangesState } from '../accessChangesContext'
import { AccessError } from '../AccessError'
import type { LastChange } from '../createAccessChanges'
import { SPACE_LEVELS } from '../spaceLevels'
import { useAccessApi } from '../useAccessApi'
import { useProposal } from '../useProposal'
import type { SpaceAccess } from './useSpaceAccess'

type DirectAssignment = Extract<SpaceAssignment, { kind: 'direct' }>

/** Somebody who gets into the Space by themselves, or might. */
interface SpacePerson extends Pick<AccessPerson, 'email' | 'full_name' | 'subject_id'> {
  /**
   * The React key: user_id for a loaded assignment, subject_id for a fresh grant, the person's id
   * for a search result.
   */
  key: string
  /**
   * Null means that no direct level is known, which proves there is none only if isUnknown is not
   * set.
   */
  level: string | null
  status?: string
  /** Their assignment may stand on a page that is not loaded yet. */
  isUnknown?: boolean
}

const personOf = ({ user_id, ...assignment }: DirectAssignment): SpacePerson => ({
  ...assignment,
  key: user_id,
})

/** People with access of their own, and a search for whom to let in. */
export function SpacePeople(access: SpaceAccess) {
  const { assignments, manager } = access
  const [query, setQuery] = useState('')
  // Spaces alone do not start a search, though they do bring up the clear button. Without a
  // manager the search field is gone, so a query left in state must not keep the results open.
  const isSearching = manager !== null && query.trim() !== ''
  // Role assignments share the same pages, so a loaded page may add nobody here.
  const direct = assignments.items.filter((each) => each.kind === 'direct')
  return (
    <>
      {manager && (
        <div
          className="settings-list-tools"
          role="search"
          aria-label="Search people to share this Space"
        >
          <SearchField
            label="Find people by name or email"
            placeholder="Search by name or email"
            value={query}
            onChange={setQuery}
          />
          {query && (
            <Button variant="ghost" size="md" onClick={() => setQuery('')}>
              Clear search
            </Button>
          )}
        </div>
      )}
      {isSearching ? (
        <FoundPeople {...access} direct={direct} query={query} />
      ) : (
        <DirectPeople {...access} direct={direct} />
      )}
    </>
  )
}

type PeopleProps = SpaceAccess & { direct: readonly DirectAssignment[] }

function DirectPeople({ direct, ...access }: PeopleProps) {
  const { revision } = useAccessProfile()
  const lastChange = useAccessChangesState((state) => state.lastChange)
  const { assignments, space } = access
  // Null unless the last change granted direct access to this Space at the current revision.
  const added = grantedPerson(lastChange, space.id, revision)
  // The loaded entry of the same person gives way to the added one; otherwise they would stand in
  // the list twice.
  const people = direct
    .map(personOf)
    .filter(({ subject_id }) => !added || subject_id !== added.subject_id)
  if (added) people.unshift(added)
  return (
    <>
      <PeopleRows {...access} people={people} newPerson={added?.subject_id} />
      <ListRest
        {...assignments}
        error={assignments.error && formatLoomwellError(assignments.error)}
        hasItems={people.length > 0}
        hasMore={assignments.nextOffset !== null}
        texts={{
          loading: 'Loading access…',
          empty: 'No direct people access on this page.',
          more: 'Load more assignments',
          retry: 'Retry Space access',
        }}
        onLoadMore={assignments.loadMore}
        onRetry={assignments.refresh}
      />
    </>
  )
}

/** Whoever has just been let in: they stand first, wherever the list has them. */
function grantedPerson(change: LastChange | null, spaceId: string, revision: number) {
  // The defaults let a missing change fall through as undefined fields instead of throwing.
  const { command, subject: { person } = {} } = change ?? {}
  const isGrant = command?.kind === 'direct_space_grant_set' && command.space_id === spaceId
  // A removal has a null level and puts nobody first. The revision must match exactly, so the
  // person loses the top place as soon as access moves on to another revision.
  if (!isGrant || !command.level || !person || change?.revision !== revision) return null
  const { level, subject_id } = command
  // The order of the spread matters: `person` is the row as it was when the change was proposed,
  // so the level from the command must overwrite its old one.
  return { ...person, key: subject_id, subject_id, level, status: 'active' }
}

function FoundPeople({ direct, query, ...access }: PeopleProps & { query: string }) {
  const api = useAccessApi()
  const { assignments } = access
  // These belong to the Space's assignments, not to the people search, whose own state is in
  // `found`.
  const { error, isLoading, loadMore } = assignments
  const found = usePagedList((page) => api.listPeople(page), { idOf: ({ id }) => id, query })
  // People without a subject_id are left out, since both the match below and a grant need one.
  const people = found.items
    .filter(({ subject_id }) => subject_id)
    .map((person): SpacePerson => {
      // No match among the loaded assignments means no direct access only when there is no further
      // page. With page 1 of 3 loaded, a person whose grant is on page 3 is marked unknown rather
      // than shown as having none.
      const known = direct.find(({ subject_id }) => subject_id === person.subject_id)
      return {
        ...person,
        key: person.id,
        level: known?.level ?? null,
        status: known?.status,
        isUnknown: !known && assignments.nextOffset !== null,
      }
    })
  const hasUnknown = people.some(({ isUnknown }) => isUnknown)
  // Fetches further assignments until everybody found is matched or no page is left. The isLoading
  // check avoids asking again while a page is under way, and the error check stops a failing read
  // from being repeated without end; the retry below the list takes over then.
  useEffect(() => {
    if (hasUnknown && !isLoading && !error) loadMore()
  }, [hasUnknown, isLoading, error, loadMore])

  return (
    <>
      <PeopleRows {...access} people={people} isLoading={found.isLoading} />
      <ListRest
        {...found}
        error={found.error && formatLoomwellError(found.error)}
        hasItems={people.length > 0}
        hasMore={found.nextOffset !== null}
        texts={{
          loading: 'Searching people…',
          empty: 'No people found. Try another name or email.',
          more: 'Load more people',
          retry: 'Retry Space access',
        }}
        onLoadMore={found.loadMore}
        onRetry={found.refresh}
      />
      {hasUnknown && error && (
        <ReadFailure
          text={formatLoomwellError(error)}
          retry="Retry Space access"
          onRetry={assignments.refresh}
        />
      )}
    </>
  )
}

interface PeopleRowsProps extends SpaceAccess {
  people: readonly SpacePerson[]
  newPerson?: string | null
  /** Other people may take their places at any moment. */
  isLoading?: boolean
}

/**
 * Serves both views. Controls appear only for a manager and only on people with a subject_id, so
 * the empty fallback in onChange does not come into play.
 */
function PeopleRows({ assignments, manager, space, ...props }: PeopleRowsProps) {
  const { isLoading = false, newPerson, people } = props
  const { revision } = useAccessProfile()
  const { propose, isPreparing, pressed, error, clearError } = useProposal()
  // One proposal blocks the controls of all rows, not just the pressed one. Loading blocks them
  // too, because rows may shift under the pointer or change their level.
  const isBusy = isPreparing || assignments.isLoading || isLoading

  // Grant, change and removal take the same path, with a null level for removal. The revision on
  // screen goes along with the command, and `person` goes along as the subject, where
  // grantedPerson looks for it later. The last argument becomes `pressed`, which places the
  // spinner.
  const change = (person: SpacePerson, subject_id: string, level: SpaceAccessLevel | null) =>
    propose(
      (changes) =>
        changes.propose(
          { kind: 'direct_space_grant_set', subject_id, space_id: space.id, level },
          revision,
          { person },
        ),
      subject_id,
    )

  return (
    <>
      {error && <AccessError error={error} onRefresh={clearError} />}
      <ul className="settings-rows" aria-label="People" aria-busy={assignments.isLoading}>
        {people.map((person) => (
          <PersonRow
            key={person.key}
            name={person.full_name}
            email={person.email}
            detail={detailOf(person)}
            isSelf={manager !== null && person.subject_id === manager.subject_id}
            isNew={Boolean(newPerson) && person.subject_id === newPerson}
          >
            {manager && person.subject_id && (
              <DirectAccess
                person={person}
                isPreparing={pressed === person.subject_id}
                isBusy={isBusy}
                onChange={(level) => change(person, person.subject_id ?? '', level)}
              />
            )}
          </PersonRow>
        ))}
      </ul>
    </>
  )
}

function detailOf({ isUnknown, level, status }: SpacePerson): string | undefined {
  // Comes before the level, so that a row with unread access does not look like one without
  // access.
  if (isUnknown) {
    return 'Current direct access is not loaded. Load more assignments to check it.'
  }
  // Level 'reader' with status 'active' gives "Direct reader · active"; 'manager' without a status
  // gives "Direct Manager".
  return level
    ? [`Direct ${level === 'manager' ? 'Manager' : level}`, status].filter(Boolean).join(' · ')
    : undefined
}

/**
 * Stands for a null level in the Select. Its empty value is falsy, so DirectAccess ignores it as a
 * choice, and access is taken away by the Remove button alone.
 */
const NO_LEVEL = { value: '', label: 'Choose access', hidden: true } as const

interface DirectAccessProps {
  person: SpacePerson
  isPreparing: boolean
  isBusy: boolean
  /**
   * Null asks for removal.
   */
  onChange(level: SpaceAccessLevel | null): void
}

function DirectAccess({ person, isPreparing, isBusy, onChange }: DirectAccessProps) {
  const { email, full_name, level } = person
  return (
    <>
      {isPreparing && <Spinner />}
      <Select
        appearance="plain"
        aria-label={`Direct access for ${full_name || email}`}
        {...choiceOf([NO_LEVEL, ...SPACE_LEVELS], level ?? '')}
        waiting={isBusy}
        onChange={(next) => next && onChange(next)}
      />
      {level && (
        <Button waiting={isBusy} onClick={() => onChange(null)}>
          Remove
        </Button>
      )}
    </>
  )
}
