import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useAccess } from '@renderer/features/access'
import type { AccessRole } from '@renderer/services/loomwell/access/accessRecords'
import { isNotFound } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { useAccessProfile } from '../../knownAccess'
import { useAccessPlaces } from '../places'
import { AccessRevisionChangedError, loadCompleteRole } from '../review/completeRole'
import { useAccessApi } from '../useAccessApi'
import { canChangeMembers, canEditRoleDefinition, suppliesOwnAuthority } from './roleAuthority'
import { withEdits } from './roleEdits'

/** A Role as somebody sees it, and what they may change of it. */
export function useRoleDetail(roleId: string | null) {
  const api = useAccessApi()
  const profile = useAccessProfile()
  const { revision, capabilities } = profile
  const { edits } = useStore(useAccessPlaces().roles)
  const seesCapabilities = ['manage_roles', 'view_access'].some((key) => capabilities.includes(key))

  const seen = useResource(roleId === null ? null : () => api.getRole(roleId), {
    key: roleId,
    revision,
    remembered: `role ${roleId}`,
  })
  const complete = useResource(
    roleId === null
      ? null
      : async () => ({ role: await loadCompleteRole(api, roleId, revision), revision }),
    { key: roleId, revision },
  )
  const isOvertaken = useRefreshWhenOvertaken(complete.error)
  const own = useResource(api.getOwnAccess, { revision })
  const catalogue = useResource(seesCapabilities ? api.listCapabilities : null, {
    remembered: 'capabilities',
  })

  const completenessError = isOvertaken && complete.data ? null : complete.error
  const proven = completenessError ? null : complete.data
  /** False while the Role is read again after a change of access, by which the person keeps their rights to it. */
  const isCurrent = proven?.revision === revision
  const isDeleted = isNotFound(seen.error)
  const role: AccessRole | null = isDeleted ? null : proven && isCurrent ? proven.role : seen.data
  const known = proven && own.data ? { role: proven.role, own: own.data } : null
  const mayDefine = known !== null && canEditRoleDefinition(known.role, known.own, profile)
  const isOwnSource = role !== null && own.data !== null && suppliesOwnAuthority(role, own.data)
  const readOnly = isOwnSource
    ? SUPPLIES_OWN
    : known && !mayDefine
      ? readOnlyNote(known.role)
      : null
  const isUnread = completenessError ?? own.error ?? catalogue.error
  return {
    role,
    isCurrent,
    isLoading: seen.loading,
    /** What the Role would give with what the person has changed. */
    draft: role && withEdits(role, edits),
    own: own.data,
    /** All that Roles can allow. Null until it is known, and empty when it cannot be read. */
    catalogue: catalogue.data ?? (catalogue.error ? [] : null),
    seesCapabilities,
    mayDefine,
    mayChangeMembers: known !== null && canChangeMembers(known.role, known.own, profile),
    suppliesOwnAuthority: isOwnSource,
    /** Why the person can't change what the Role gives. Null also while nobody knows whether they can. */
    readOnly,
    /** Why they can't do so now. */
    obstacle: readOnly ?? (isUnread && 'What this Role gives is not fully known yet.'),
    error: seen.error ?? own.error ?? catalogue.error,
    /** Why the Role cannot be changed although it can be seen. */
    completenessError,
    refresh() {
      for (const resource of [seen, complete, own, catalogue]) void resource.refresh()
    },
  }
}

/**
 * Somebody else has changed access, and no event has told it, for instance because this machine was asleep. Whatever
 * is known of a Role holds until it is read again: nobody loses a dialog in which they were typing.
 */
function useRefreshWhenOvertaken(error: Error | null): boolean {
  const { refreshAccessProfile } = useAccess()
  useEffect(() => {
    if (error instanceof AccessRevisionChangedError) refreshAccessProfile()
  }, [error, refreshAccessProfile])
  return error instanceof AccessRevisionChangedError
}

const SUPPLIES_OWN = 'This Role supplies your own authority and is read-only for your account.'
const readOnlyNote = ({ fixed }: AccessRole) =>
  fixed
    ? 'The Super Admin definition is fixed.'
    : 'Read-only. Changes require authority over the complete Role bundle.'

export type RoleDetailState = ReturnType<typeof useRoleDetail>
