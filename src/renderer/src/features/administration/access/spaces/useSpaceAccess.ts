import type {
  AccessSpace,
  OwnAccess,
  SpaceAssignment,
} from '@renderer/services/loomwell/access/accessRecords'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useResource } from '@renderer/services/reading/useResource'
import { useAccessProfile } from '../../knownAccess'
import { managedSpaces } from '../roles/roleAuthority'
import { useAccessApi } from '../useAccessApi'

const idOf = (assignment: SpaceAssignment) =>
  assignment.kind === 'role' ? `role ${assignment.role_id}` : `person ${assignment.user_id}`

/** Who gets into a Space, page by page, and whether the person may change it. */
export function useSpaceAccess(space: AccessSpace) {
  const api = useAccessApi()
  const { revision } = useAccessProfile()
  const assignments = usePagedList(({ offset }) => api.listSpaceAssignments(space.id, { offset }), {
    idOf,
    key: space.id,
    revision,
  })
  const own = useResource(api.getOwnAccess, { revision })
  const isManager = own.data !== null && managedSpaces(own.data).has(space.id)
  return {
    space,
    assignments,
    own,
    /** What the person has themselves; null unless they may change who gets in. */
    manager: isManager ? own.data : null,
  }
}

export interface SpaceAccess extends Pick<
  ReturnType<typeof useSpaceAccess>,
  'space' | 'assignments'
> {
  manager: OwnAccess | null
}
