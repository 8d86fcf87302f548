import { useState } from 'react'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useAccessProfile } from '../../knownAccess'
import { useAccessPlaces } from '../places'
import { loadCompleteRole } from '../review/completeRole'
import { useAccessApi } from '../useAccessApi'
import { useProposal } from '../useProposal'
import {
  areEditsAllowed,
  noEdits,
  type RoleEdits,
  type RoleSection,
  updateWith,
  withEdits,
} from './roleEdits'
import type { RoleDetailState } from './useRoleDetail'

/** Has what somebody has changed of a Role reviewed, also when access has changed under their hands. */
export function useRoleReview(detail: RoleDetailState, edits: RoleEdits | null) {
  const { role, isCurrent, mayDefine } = detail
  const api = useAccessApi()
  const profile = useAccessProfile()
  const { revision } = profile
  const { roles: place } = useAccessPlaces()
  const { propose, isPreparing, error, setError, clearError } = useProposal()
  const [isChecking, setIsChecking] = useState(false)
  /** The access revision at which somebody has last asked for a review. */
  const [askedAt, setAskedAt] = useState(revision)
  const isStale = edits !== null && edits.baseRevision !== revision

  function setEdits(next: RoleEdits | null) {
    setError('')
    place.setState({ edits: next })
  }
  const discard = () => setEdits(null)

  /** Edits stay until the deployment says that they are no longer allowed: a lost connection costs nothing. */
  async function recheck() {
    if (!edits || isChecking) return
    setIsChecking(true)
    setAskedAt(revision)
    setError('')
    try {
      const [own, current] = await Promise.all([
        api.getOwnAccess(),
        loadCompleteRole(api, edits.roleId, revision),
      ])
      if (areEditsAllowed(edits, current, own, profile)) {
        place.setState({ edits: { ...edits, baseRevision: revision } })
      } else {
        discard()
        setError(
          'Pending edits could not be reviewed with current authority. They have been discarded.',
        )
      }
    } catch (failure) {
      setError(formatLoomwellError(failure))
    }
    setIsChecking(false)
  }

  function proposeEdits() {
    if (!edits || !role) return
    const { spaces } = withEdits(role, edits)
    const command = updateWith(role, edits)
    const spaceNames = Object.fromEntries(spaces.map(({ name, space_id }) => [space_id, name]))
    setAskedAt(revision)
    propose((changes) => changes.propose(command, revision, { spaceNames, onApplied: discard }))
  }

  return {
    begin: (section: RoleSection) => role && setEdits(noEdits(role, revision, section)),
    propose: proposeEdits,
    discard,
    recheck: () => void recheck(),
    baseRevision: edits?.baseRevision ?? revision,
    isStale,
    /** Why the edits can't be reviewed now. */
    obstacle: isStale
      ? 'Re-review current access first.'
      : !(mayDefine && isCurrent) && 'Wait until your access was read again.',
    isBusy: isPreparing || isChecking,
    revision,
    // Once it is known that access has changed, nothing else has to be said about a review from before.
    error: isStale && askedAt !== revision ? '' : error,
    clearError,
  }
}

export type RoleReview = ReturnType<typeof useRoleReview>
