import { useMemo, useState } from 'react'
import {
  type AccessProfileState,
  type AdministrationRights,
  administrationRights,
  useAccess,
} from '@renderer/features/access'
import type { AccessProfile } from '@renderer/services/loomwell/access/accessRecords'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { providedValue } from '@renderer/kit/lib/providedValue'

/** What the person may do here, as far as the deployment has told. */
export interface KnownAccess {
  rights: AdministrationRights
  /** Null where a role decides instead of access management. */
  profile: AccessProfile | null
}

/** Read by the panels of the administration. */
export const [KnownAccessProvider, useKnownAccess] = providedValue<KnownAccess>('the known access')

/** For panels that exist only under access management. */
export function useAccessProfile(): AccessProfile {
  const { profile } = useKnownAccess()
  if (!profile) throw new Error('Access management is not in force.')
  return profile
}

const isAnswer = ({ kind }: AccessProfileState) => kind !== 'loading' && kind !== 'unavailable'

/**
 * The last answer stands until the next one is there: whoever works here goes on while their access is read again,
 * and loses a section only with the right to it. Null before the first answer.
 */
export function useLastKnownAccess(): KnownAccess | null {
  const { accessProfile } = useAccess()
  const role = useCurrentUser()?.role
  const [last, setLast] = useState(accessProfile)
  if (isAnswer(accessProfile) && last !== accessProfile) setLast(accessProfile)
  const access = isAnswer(accessProfile) ? accessProfile : last
  return useMemo(() => {
    const rights = administrationRights(access, role)
    return rights && { rights, profile: access.kind === 'active' ? access.profile : null }
  }, [access, role])
}
