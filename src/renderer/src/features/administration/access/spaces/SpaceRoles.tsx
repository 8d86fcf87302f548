/*
 * Lists the Roles attached to a Space and lets a manager attach, change or detach them. Requests
 * from AttachRole and from the rows meet in changeRole, which proposes an update of the Role
 * itself, since a Role carries its Spaces. An applied change returns through lastChange, and
 * attachedRole turns it into the first row. AttachRole keeps its own search, choice and level,
 * apart from the assignments listed below it.
 */
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { choiceOf } from '@renderer/kit/controls/choiceOf'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { Select } from '@renderer/kit/controls/Select'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { classNames } from '@renderer/kit/controls/classNames'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PageTurner } from '@renderer/kit/settings/PageTurner'
import type {
  OwnAccess,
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
import { roleSpaceCommand } from './roleSpaceChange'
import type { SpaceAccess } from './useSpaceAccess'

type RoleAssignment = Extract<SpaceAssignment, { kind: 'role' }>
/**
 * A null level detaches the Role from the Space. AttachRole passes onApplied to clear its choice;
 * the rows leave it out.
 */
type ChangeRole = (
  roleId: string,
  roleName: string,
  level: SpaceAccessLevel | null,
  onApplied?: () => void,
) => void

/** The Roles that open the Space to their members. */
export function SpaceRoles({ assignments, manager, space }: SpaceAccess) {
  const profile = useAccessProfile()
  const { revision } = profile
  // `pressed` holds the id of the Role being prepared. If that Role has a row here, the row shows
  // the spinner; if not, as with a new attachment, the Attach button does.
  const { propose, isPreparing, pressed, error, clearError } = useProposal()
  const lastChange = useAccessChangesState((state) => state.lastChange)
  const isBusy = isPreparing || assignments.isLoading
  // A level changed in a row counts as well, so that Role also moves to the top.
  const attached = attachedRole(lastChange, space.id, revision)
  // The loaded entry is dropped in favour of the attached one, which would otherwise appear twice
  // under the same key. The attached object itself goes into the list, which is why the row can
  // find out by identity whether it is new.
  const roles = assignments.items
    .filter((each) => each.kind === 'role')
    .filter(({ role_id }) => role_id !== attached?.role_id)
  if (attached) roles.unshift(attached)

  // Takes the manager's own access first, so a handler can be made only once that is known to be
  // non-null. The command is built in a callback from the full Role, because a row knows just one
  // Space while the update replaces them all: for a Role with A as reader and B as writer, setting
  // B to manager sends both A and B, and a null level sends A alone. roleSpaceCommand throws if
  // the member count is missing or the authority does not cover the Role.
  const changeRole =
    (own: OwnAccess): ChangeRole =>
    (roleId, roleName, level, onApplied) =>
      propose(
        (changes) =>
          changes.proposeForRole(
            roleId,
            (role) => roleSpaceCommand(role, { spaceId: space.id, level, own, profile }),
            revision,
            { roleName, spaceNames: { [space.id]: space.name }, onApplied },
          ),
        roleId,
      )

  return (
    <>
      {manager && (
        <AttachRole
          isPreparing={pressed !== null && !roles.some(({ role_id }) => role_id === pressed)}
          isBusy={isBusy}
          onAttach={changeRole(manager)}
        />
      )}
      {error && <AccessError error={error} onRefresh={clearError} />}
      <ul className="settings-rows" aria-label="Roles" aria-busy={assignments.isLoading}>
        {roles.map((assignment) => (
          <RoleRow
            key={assignment.role_id}
            assignment={assignment}
            isNew={assignment === attached}
            isPreparing={pressed === assignment.role_id}
            isBusy={isBusy}
            onChange={manager && changeRole(manager)}
          />
        ))}
      </ul>
      <ListRest
        {...assignments}
        error={assignments.error && formatLoomwellError(assignments.error)}
        hasItems={roles.length > 0}
        hasMore={assignments.nextOffset !== null}
        texts={{
          loading: 'Loading access…',
          empty: 'No Role attachments on this page.',
          more: 'Load more assignments',
          retry: 'Retry Space access',
        }}
        onLoadMore={assignments.loadMore}
        onRetry={assignments.refresh}
      />
    </>
  )
}

/** The Role that has just been attached: it stands first, wherever the list has it. */
function attachedRole(
  change: LastChange | null,
  spaceId: string,
  revision: number,
): RoleAssignment | null {
  const { command, subject: { roleName } = {} } = change ?? {}
  // Other kinds of command, a change without a Role name and a change from another revision yield
  // no row.
  if (command?.kind !== 'role_update' || !roleName || change?.revision !== revision) return null
  // The command holds the Role's whole map of Spaces. With { s1: 'reader', s2: 'writer' }, Space
  // s2 gives 'writer', while s3 finds no level and gives null; a detached Space is absent from the
  // map and ends the same way.
  const level = SPACE_LEVELS.find(({ value }) => value === command.spaces?.[spaceId])?.value
  return level ? { kind: 'role', role_id: command.role_id, role_name: roleName, level } : null
}

interface RoleRowProps {
  assignment: RoleAssignment
  isNew: boolean
  isPreparing: boolean
  isBusy: boolean
  /**
   * Null for somebody who may not change access; the row then shows its text without controls.
   */
  onChange: ChangeRole | null
}

function RoleRow(props: RoleRowProps) {
  const { assignment, isNew, isPreparing, isBusy, onChange } = props
  const { level, role_id, role_name } = assignment
  return (
    <li className={classNames('settings-row', isNew && 'settings-row--new')}>
      <div className="settings-row-text">
        <b>{role_name}</b>
        <small>Role attachment · {level}</small>
      </div>
      {onChange && (
        <>
          {isPreparing && <Spinner />}
          <Select
            appearance="plain"
            aria-label={`Access from Role ${role_name}`}
            {...choiceOf(SPACE_LEVELS, level)}
            waiting={isBusy}
            onChange={(next) => onChange(role_id, role_name, next)}
          />
          <Button waiting={isBusy} onClick={() => onChange(role_id, role_name, null)}>
            Remove
          </Button>
        </>
      )}
    </li>
  )
}

interface AttachRoleProps {
  isPreparing: boolean
  isBusy: boolean
  onAttach: ChangeRole
}

/** Chooses a Role and the level that it gives here. */
function AttachRole({ isPreparing, isBusy, onAttach }: AttachRoleProps) {
  const api = useAccessApi()
  const { revision } = useAccessProfile()
  const [query, setQuery] = useState('')
  // Just the id is kept; the Role itself is looked up among those listed now.
  const [roleId, setRoleId] = useState('')
  // Stays as chosen after an attachment, as onApplied resets the Role alone.
  const [level, setLevel] = useState<SpaceAccessLevel>('reader')
  const list = usePagedList((page) => api.listRoles(page), {
    idOf: ({ id }) => id,
    query,
    revision,
  })
  // Fixed Roles are not offered, so a page can have entries and still leave nothing to choose.
  const roles = list.items.filter(({ fixed }) => !fixed)
  // Undefined once the chosen Role is not on the current page; the Select then falls back to its
  // prompt and the button is disabled.
  const chosen = roles.find(({ id }) => id === roleId)
  // While Roles load, ListRest is told that nothing is loading and that items exist, so it does
  // not claim an empty result; the waiting Select and the hidden status text report the loading
  // instead. The choice is cleared through onApplied rather than on the press, so it is still
  // there while the change is being prepared.
  return (
    <div className="attach-role">
      <SearchField
        label="Search Roles to attach"
        placeholder="Search Roles"
        value={query}
        onChange={(text) => {
          setQuery(text)
          // Without this, an earlier choice would come back by itself when a later search lists
          // that Role again.
          setRoleId('')
        }}
      />
      <Select
        aria-label="Role to attach to this Space"
        value={chosen?.id ?? ''}
        options={[
          { value: '', label: 'Choose a Role' },
          ...roles.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        waiting={list.isLoading}
        onChange={setRoleId}
      />
      <Select
        aria-label="Role Space level"
        value={level}
        options={SPACE_LEVELS}
        onChange={setLevel}
      />
      <Button
        size="md"
        loading={isPreparing}
        disabled={!chosen && 'Choose a Role first.'}
        waiting={isBusy || list.isLoading}
        onClick={() => chosen && onAttach(chosen.id, chosen.name, level, () => setRoleId(''))}
      >
        Attach Role
      </Button>
      <span className="visually-hidden" role="status">
        {list.isLoading && 'Loading Roles…'}
      </span>
      <ListRest
        {...list}
        isLoading={false}
        error={list.error && formatLoomwellError(list.error)}
        hasItems={list.isLoading || roles.length > 0}
        texts={{
          loading: '',
          empty: 'No authorized Roles found. Try another search.',
          retry: 'Retry Space access',
        }}
        onRetry={list.refresh}
      />
      <PageTurner {...list} previous="Previous Roles" next="Next Roles" />
    </div>
  )
}
