/*
 * Lists the members of a Role and proposes additions and removals. The rows come from a paged
 * list, with somebody who was just added placed first, and are filtered here where the deployment
 * cannot search. Removing from a row and choosing in the add dialog both end in the same change
 * function, which proposes a role_membership_set at the current revision. One useProposal serves
 * them, so while one proposal is being prepared the other buttons wait. The rule about a person's
 * own membership is worked out once and used for the rows and the dialog alike.
 */
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PersonRow } from '@renderer/kit/settings/PersonRow'
import type {
  AccessPerson,
  AccessRole,
  AccessRoleMember,
} from '@renderer/services/loomwell/access/accessRecords'
import { RefreshButton } from '@renderer/kit/settings/RefreshButton'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { useAccessProfile } from '../../knownAccess'
import { useAccessChangesState } from '../accessChangesContext'
import { AccessError } from '../AccessError'
import type { LastChange } from '../createAccessChanges'
import { useAccessApi } from '../useAccessApi'
import { useProposal } from '../useProposal'
import { AddPeopleDialog, OWN_MEMBERSHIP } from './AddPeopleDialog'
import { isSuperAdmin } from './roleAuthority'
import type { RoleDetailState } from './useRoleDetail'

interface RoleMembersTabProps {
  role: AccessRole
  detail: RoleDetailState
}

/** Who has a Role. */
export function RoleMembersTab({ role, detail }: RoleMembersTabProps) {
  const api = useAccessApi()
  const { revision, capabilities } = useAccessProfile()
  const { openAdministration } = useSettingsNavigation()
  const { propose, isPreparing, pressed, error, clearError } = useProposal()
  const lastChange = useAccessChangesState((state) => state.lastChange)
  const [query, setQuery] = useState('')
  const [isAdding, setIsAdding] = useState(false)
  const { mayChangeMembers, own } = detail
  /** Older deployments do not search members. */
  const isSearched = role.can_maintain !== undefined || role.spaces_complete !== undefined
  // With search, the trimmed query goes to the server. Without it, the list is given an empty
  // query, so typing changes nothing that is requested and the filter below does the work on the
  // loaded rows. The Role id and the revision are passed along because the answer belongs to that
  // Role at that revision.
  const members = usePagedList(
    ({ offset, q }) =>
      api.listRoleMembers(role.id, isSearched ? { offset, q: q.trim() } : { offset }),
    {
      idOf: ({ subject_id }) => subject_id,
      query: isSearched ? query : '',
      key: role.id,
      revision,
    },
  )
  // Somebody just added may be on a page that is not loaded yet, so they are put in front. During
  // a search they are left out, since the server has not said that they match.
  const added = addedMember(lastChange, role, revision)
  const shown = withFirst(query.trim() ? null : added, members.items).filter(
    ({ email, full_name }) => isSearched || matches(query, full_name, email),
  )
  /** Nobody widens their own rights, or takes the last of them from themselves by mistake. */
  const isOwnBlocked =
    role.fixed === true || (own !== null && !isSuperAdmin(own) && role.capabilities.length > 0)
  // This can be true for the person's own row and no other. Where own is null, the comparison is
  // with undefined, so nobody is blocked, even in a fixed Role.
  const isBlocked = (subjectId: string) => isOwnBlocked && subjectId === own?.subject_id

  // Serves both directions, with present as true for adding and false for removing. The last
  // argument to propose marks the pressed button: 'add' for the button in the toolbar, the subject
  // id for the Remove button of that row. The person goes along as the subject of the change,
  // which is where addedMember later finds the name and email.
  const change = (
    person: Pick<AccessPerson, 'email' | 'full_name'>,
    subject_id: string,
    present: boolean,
  ) =>
    propose(
      (changes) =>
        changes.propose(
          { kind: 'role_membership_set', role_id: role.id, subject_id, present },
          revision,
          { person },
        ),
      present ? 'add' : subject_id,
    )

  return (
    <>
      <div className="settings-list-tools">
        <SearchField
          label={isSearched ? 'Search Role members' : 'Filter loaded members'}
          placeholder={isSearched ? 'Search members' : undefined}
          value={query}
          onChange={setQuery}
        />
        <RefreshButton
          label="Refresh members"
          isRefreshing={members.isAnswered && members.isLoading}
          onRefresh={members.refresh}
        />
        {mayChangeMembers && (
          <Button
            size="md"
            aria-haspopup="dialog"
            loading={pressed === 'add'}
            waiting={isPreparing}
            onClick={() => setIsAdding(true)}
          >
            Add people
          </Button>
        )}
      </div>
      {error && <AccessError error={error} onRefresh={clearError} />}
      <ul className="settings-rows" aria-label="Members" aria-busy={members.isLoading}>
        {shown.map((member) => (
          <PersonRow
            key={member.subject_id}
            name={member.full_name}
            email={member.email}
            detail={member.status}
            isSelf={member.subject_id === own?.subject_id}
            isNew={member.subject_id === added?.subject_id}
          >
            {capabilities.includes('view_access') && (
              <Button
                variant="ghost"
                onClick={() => openAdministration('access-people', { subject: member.subject_id })}
              >
                View access
              </Button>
            )}
            {mayChangeMembers && (
              <Button
                variant="ghost"
                loading={pressed === member.subject_id}
                disabled={isBlocked(member.subject_id) && OWN_MEMBERSHIP}
                waiting={isPreparing}
                onClick={() => change(member, member.subject_id, false)}
              >
                Remove
              </Button>
            )}
          </PersonRow>
        ))}
      </ul>
      <ListRest
        {...members}
        error={members.error && formatLoomwellError(members.error)}
        hasItems={shown.length > 0}
        hasMore={members.nextOffset !== null}
        texts={{
          loading: 'Loading members…',
          empty: emptyText(isSearched, query, members.items.length > 0),
          more: 'Load more members',
        }}
        onLoadMore={members.loadMore}
        onRetry={members.refresh}
      />
      {isAdding && mayChangeMembers && (
        <AddPeopleDialog
          roleName={role.name}
          isBlocked={isBlocked}
          onClose={() => setIsAdding(false)}
          onChoose={(person, subjectId) => {
            // The dialog closes before the proposal starts, so a failure shows in the tab, where
            // error is rendered, and the Add people button carries the loading state.
            setIsAdding(false)
            change(person, subjectId, true)
          }}
        />
      )}
    </>
  )
}

/** Whoever has just been let into the Role: they stand first, wherever the list has them. */
function addedMember(
  change: LastChange | null,
  { id }: AccessRole,
  revision: number,
): AccessRoleMember | null {
  // The defaults cover a missing change and a change without a subject; both leave person
  // undefined and end in null below.
  const { command, subject: { person } = {} } = change ?? {}
  // Removals are the same kind of command with present false, and additions to another Role have
  // another role_id, so both are ruled out here.
  const isAddition =
    command?.kind === 'role_membership_set' && command.role_id === id && command.present
  // The addition counts only at the revision it produced. If it was applied at revision 12, the
  // person stands first while the profile is at 12; at 13 access has changed again and the loaded
  // list alone decides.
  if (!isAddition || !person || change?.revision !== revision) return null
  return { ...person, subject_id: command.subject_id, status: 'active' }
}

/**
 * The person is taken out of the list before being put in front, because the rows use subject_id
 * as their key and two rows with one key would confuse React. With A first, the members B, A, C
 * become A, B, C.
 */
const withFirst = (first: AccessRoleMember | null, members: readonly AccessRoleMember[]) =>
  first ? [first, ...members.filter(({ subject_id }) => subject_id !== first.subject_id)] : members

/**
 * The name may be missing, and without the empty fallback the word "null" or "undefined" would
 * become searchable text.
 */
const matches = (query: string, name: string | null | undefined, email: string) =>
  textFinder(query)(`${name ?? ''} ${email}`)

/**
 * Keeps a search on the server apart from a filter over loaded rows. In the second case members
 * may have been loaded and filtered out, so the text points to further pages instead of claiming
 * that nobody matches.
 */
function emptyText(isSearched: boolean, query: string, hasLoaded: boolean): string {
  if (isSearched && query.trim()) return 'No Role members match the applied search.'
  return hasLoaded
    ? 'No loaded members match. Load further pages to check more members.'
    : 'No members on this page.'
}
