import type { AccessApi } from '@renderer/services/loomwell/access/accessApi'
import type {
  AccessRole,
  AccessRoleSummary,
} from '@renderer/services/loomwell/access/accessRecords'

const PAGE = 50
const MOST_PAGES = 20

export type RoleReader = Pick<AccessApi, 'getProfile' | 'getRole' | 'listRoles'>

/** What somebody has looked at is no longer how things stand. */
export class AccessRevisionChangedError extends Error {
  override readonly name = 'AccessRevisionChangedError'

  constructor() {
    super('Access changed. Refresh and review the current state before continuing.')
  }
}

export async function assertRevision(api: Pick<AccessApi, 'getProfile'>, expected: number) {
  const { phase, revision } = await api.getProfile()
  if (phase !== 'active' || revision !== expected) throw new AccessRevisionChangedError()
}

/**
 * A Role with all that it gives. A change replaces its Spaces as a whole: one that the person does not see would be
 * lost, so the list of Roles has to confirm the numbers, at an unchanged revision.
 */
export async function loadCompleteRole(
  api: RoleReader,
  roleId: string,
  revision: number,
): Promise<AccessRole> {
  await assertRevision(api, revision)
  const role = await api.getRole(roleId)
  if (role.id !== roleId) throw new Error('The complete Role identity could not be verified.')
  const summary = await findSummary(api, role)
  await assertRevision(api, revision)
  if (summary && isComplete(role, summary)) return role
  throw new Error(
    'The complete Role Space bundle could not be verified. Replacement changes are blocked; no unshown grants will be removed.',
  )
}

async function findSummary(api: RoleReader, { id, name }: AccessRole) {
  let offset = 0
  for (let pages = 0; pages < MOST_PAGES; pages += 1) {
    const page = await api.listRoles({ q: name.trim(), limit: PAGE, offset })
    const summary = page.items.find((each) => each.id === id)
    if (summary) return summary
    const next = page.has_more ? (page.next_offset ?? 0) : 0
    if (next <= offset) return null
    offset = next
  }
  return null
}

const nameOf = ({ name }: { name: string }) => name.trim().toLocaleLowerCase()

function isComplete(role: AccessRole, summary: AccessRoleSummary): boolean {
  const { capabilities, default_key = null, fixed = false, spaces, spaces_complete } = role
  const { capability_count = null, space_count } = summary
  return (
    nameOf(summary) === nameOf(role) &&
    (summary.fixed ?? false) === fixed &&
    (summary.default_key ?? null) === default_key &&
    space_count === spaces.length &&
    (capability_count === null || capability_count === capabilities.length) &&
    new Set(spaces.map(({ space_id }) => space_id)).size === spaces.length &&
    spaces_complete !== false
  )
}
