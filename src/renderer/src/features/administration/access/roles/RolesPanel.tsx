/*
 * Shows Roles as a filtered, paged list beside the detail of one of them, and offers to create
 * another. The chosen id and the pending edits come from the shared roles place. That id, or else
 * the Super Admin Role found in the list, goes to useRoleDetail, and useRoleReview joins the
 * result with the edits. While capability edits of the shown Role are pending, their editor
 * replaces the whole panel. Creating a Role clears the choice, after which a lookup by the new
 * name sets the id of what was made.
 */
import { counted } from '@shared/text/counted'
import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { ListItemCard } from '@renderer/kit/controls/ListItemCard'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { ListAndDetail } from '@renderer/kit/pages/ListAndDetail'
import { ListRest } from '@renderer/kit/settings/ListRest'
import type { AccessRoleSummary } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useResource } from '@renderer/services/reading/useResource'
import { useAccessProfile } from '../../knownAccess'
import { useAccessChanges, useAccessChangesState } from '../accessChangesContext'
import { useAccessPlaces } from '../places'
import { useAccessApi } from '../useAccessApi'
import { useProposal } from '../useProposal'
import { managedSpaces } from './roleAuthority'
import { RoleCapabilitiesEditor } from './RoleCapabilitiesEditor'
import { RoleDetail } from './RoleDetail'
import { RoleNameDialog } from './RoleNameDialog'
import { RoleOrigin } from './RoleOrigin'
import '../accessSections.css'
import './RolesPanel.css'
import { useRoleDetail } from './useRoleDetail'
import { useRoleReview } from './useRoleReview'

/**
 * Both conditions have to hold: the key alone does not make a Role the fixed one.
 */
const isSuperAdminRole = ({ default_key, fixed }: AccessRoleSummary) =>
  fixed === true && default_key === 'super_admin'

/** Roles, each with what it allows, the Spaces that it opens, and its people. */
export function RolesPanel() {
  const api = useAccessApi()
  const { cancel } = useAccessChanges()
  const { roles: place } = useAccessPlaces()
  const { edits, roleId } = useStore(place)
  const { revision } = useAccessProfile()
  const [query, setQuery] = useState('')
  const list = usePagedList((page) => api.listRoles(page), {
    idOf: ({ id }) => id,
    query,
    revision,
    remembered: 'roles',
  })
  useOpenCreatedRole()
  const superAdmin = list.items.find(isSuperAdminRole)
  /** Shown until somebody chooses another one, whatever the list is filtered for. */
  const [firstId, setFirstId] = useState<string | null>(null)
  // State is set during rendering, which React allows as long as it settles: once the ids are
  // equal the condition is false. The id is kept when a filter takes the Super Admin out of the
  // list, so the detail does not vanish with it.
  if (superAdmin && superAdmin.id !== firstId) setFirstId(superAdmin.id)
  const detail = useRoleDetail(roleId ?? firstId)

  const { role } = detail
  const review = useRoleReview(detail, edits)
  // This return has to stay below every hook of the component, because React needs the same hooks
  // in the same order on each render. Edits of the section 'spaces' don't come this way; the
  // Spaces tab shows them in a dialog.
  if (role && edits?.roleId === role.id && edits.section === 'capabilities') {
    return <RoleCapabilitiesEditor detail={detail} role={role} edits={edits} review={review} />
  }
  // Pending edits belong to a single Role, so they are discarded before another id is set. Passing
  // null goes back to the fallback in firstId, not to an empty detail, if a Super Admin Role has
  // been found.
  function choose(id: string | null) {
    cancel()
    review.discard()
    place.setState({ roleId: id, tab: 'capabilities' })
  }
  // The Super Admin Role is moved to the front and taken out of its old position, so it appears
  // once. Comparing by identity is enough, since it was found in this same array. If the loaded
  // items lack it, their order stays as it is.
  const sorted = superAdmin
    ? [superAdmin, ...list.items.filter((each) => each !== superAdmin)]
    : list.items
  // The key on RoleDetail gives each Role a fresh component, so that local state does not carry
  // over to the next one. A card counts as chosen by the Role that is loaded, which may still be
  // missing while the id is already set.
  return (
    <ListAndDetail
      layout="section"
      className="roles-panel"
      title="Roles"
      tools={<CreateRole detail={detail} />}
      listStart={
        <SearchField
          label="Filter Roles"
          className="section-list-filter"
          value={query}
          onChange={setQuery}
        />
      }
      onReturn={roleId !== null && (() => choose(null))}
      detailLabel={role ? `${role.name} Role details` : 'Role details'}
      detail={
        (role || detail.isLoading || detail.error) && (
          <RoleDetail key={role?.id} detail={detail} review={review} />
        )
      }
      empty={{ title: 'Roles', text: 'Choose a Role to view its assignments.' }}
    >
      {sorted.map((each) => (
        <RoleCard
          key={each.id}
          role={each}
          isChosen={each.id === role?.id}
          seesCapabilities={detail.seesCapabilities}
          onChoose={() => choose(each.id)}
        />
      ))}
      <ListRest
        {...list}
        error={list.error && formatLoomwellError(list.error)}
        hasItems={list.items.length > 0}
        hasMore={list.nextOffset !== null}
        texts={{ loading: 'Loading Roles…', empty: 'No Roles found.', more: 'Load more Roles' }}
        onLoadMore={list.loadMore}
        onRetry={list.refresh}
      />
    </ListAndDetail>
  )
}

/** Opens the Role that has just been made. The list may be filtered, or have it on a later page. */
function useOpenCreatedRole() {
  const api = useAccessApi()
  const { roles: place } = useAccessPlaces()
  const hasChosen = useStore(place, ({ roleId }) => roleId !== null)
  const command = useAccessChangesState(({ lastChange }) => lastChange?.command)
  // The name is null after any other kind of command, and also while a Role is chosen. Nothing is
  // looked up then, so a choice that is in place is not replaced.
  const name = command?.kind === 'role_create' && !hasChosen ? command.name : null
  const { data: found } = useResource(name === null ? null : () => api.listRoles({ q: name }), {
    key: name,
  })
  // The query may also bring Roles that merely resemble the name, so only an exact match counts.
  // Without one the id is undefined and the effect does nothing.
  const createdId = found?.items.find((role) => role.name === name)?.id
  // Setting the id makes hasChosen true, which turns the name into null and ends the lookup.
  useEffect(() => {
    if (createdId) place.setState({ roleId: createdId })
  }, [createdId, place])
}

interface RoleCardProps {
  role: AccessRoleSummary
  isChosen: boolean
  seesCapabilities: boolean
  onChoose(): void
}

function RoleCard({ role, isChosen, seesCapabilities, onChoose }: RoleCardProps) {
  const { capability_count, default_key, fixed, name, space_count } = role
  // An entry that does not apply is false and is filtered out before joining, so no stray
  // separator appears. The capability count needs both the right to see it and a number; a missing
  // space_count is shown as 0.
  const counts = [
    seesCapabilities &&
      typeof capability_count === 'number' &&
      counted(capability_count, 'capability', 'capabilities'),
    counted(space_count ?? 0, 'Space'),
  ]
  return (
    <ListItemCard selected={isChosen} tooltip={name} onSelect={onChoose}>
      <b>{name}</b>
      <span>{counts.filter(Boolean).join(' · ')}</span>
      <RoleOrigin fixed={fixed} default_key={default_key} />
    </ListItemCard>
  )
}

/** Offered to whoever may let people into something. */
function CreateRole({ detail: { own } }: { detail: ReturnType<typeof useRoleDetail> }) {
  const { capabilities, revision } = useAccessProfile()
  const { roles: place } = useAccessPlaces()
  const { propose, isPreparing, error, clearError } = useProposal()
  const [isNaming, setIsNaming] = useState(false)
  const managesRoles = capabilities.includes('manage_roles')
  // Until the person's own access has been read, own is null and the button stays away. After
  // that, either manage_roles or the level 'manager' in at least one Space is enough.
  if (!own || !(managesRoles || managedSpaces(own).size > 0)) return null

  return (
    <>
      <IconButton
        variant="borderless"
        size="sm"
        aria-label="Create Role"
        title="Create Role"
        waiting={isPreparing}
        onClick={() => {
          // The error of an earlier attempt would otherwise greet the person in the newly opened
          // dialog.
          clearError()
          setIsNaming(true)
        }}
      >
        <Plus />
      </IconButton>
      {isNaming && (
        <RoleNameDialog
          requireScope={!managesRoles}
          isBusy={isPreparing}
          error={error}
          onClose={() => setIsNaming(false)}
          onReview={(name, managed_scope) =>
            propose(async (changes) => {
              // A Role starts without capabilities or Spaces, so creating it grants nothing yet;
              // both are added by later edits.
              const command = { kind: 'role_create' as const, name, capabilities: [], spaces: {} }
              await changes.propose({ ...command, managed_scope }, revision, {
                // The choice is cleared because useOpenCreatedRole acts only while no Role is
                // chosen.
                onApplied: () => place.setState({ roleId: null, edits: null }),
              })
              // This is reached only if proposing did not throw, so after a failure the dialog
              // stays open with the name that was typed.
              setIsNaming(false)
            })
          }
        />
      )}
    </>
  )
}
