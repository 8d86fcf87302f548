import { wholeNumber } from '@shared/json/checks'
import type { AccessDraft, AccessRole } from '@renderer/services/loomwell/access/accessRecords'
import { assertRevision, loadCompleteRole, type RoleReader } from './completeRole'
import { type DraftPreview, previewOf } from './draftPreview'

/** The names of Spaces that the person has seen, by their ids. */
export type SpaceNames = Readonly<Record<string, string>>

const ABOUT_A_ROLE = ['role_update', 'role_delete', 'role_membership_set']
const isCount = wholeNumber()

const isAboutRole = ({ operation }: DraftPreview) => ABOUT_A_ROLE.includes(operation)

/** Whether somebody has to be sure of more than the draft itself says. */
export const needsContext = (preview: DraftPreview): boolean =>
  isAboutRole(preview) ||
  (preview.operation === 'role_create' && Object.keys(preview.spaces ?? {}).length > 0)

/** The Role that a change is about; null when there is none yet. */
function reviewedRoleId(preview: DraftPreview): string | null {
  if (!isAboutRole(preview)) return null
  if (preview.roleId) return preview.roleId
  throw new Error('The authorized Role impact is unavailable. Confirmation is blocked.')
}

/**
 * Checks that what a person reads about a change is all that it does, at the revision for which it was prepared.
 * Returns the Role that it is about.
 */
export async function loadReviewContext(
  api: RoleReader,
  draft: AccessDraft,
  knownSpaces: SpaceNames = {},
): Promise<AccessRole | null> {
  const preview = previewOf(draft)
  const roleId = reviewedRoleId(preview)
  const role = roleId ? await loadCompleteRole(api, roleId, draft.base_revision) : null
  if (role) assertKnownMembers(role, preview)
  if (preview.operation === 'role_update') assertProposal(preview)
  const named = new Set([
    ...Object.keys(knownSpaces),
    ...(role?.spaces ?? []).map(({ space_id }) => space_id),
    ...(preview.spaceChanges ?? []).flatMap(({ space_id, name }) => (name && space_id) || []),
  ])
  if (!Object.keys(preview.spaces ?? {}).every((id) => named.has(id))) {
    throw new Error(
      'The named Space impact is unavailable. Confirmation is blocked until the complete assignment changes can be reviewed.',
    )
  }
  await assertRevision(api, draft.base_revision)
  return role
}

function assertKnownMembers({ member_count }: AccessRole, preview: DraftPreview) {
  if (!isCount(member_count)) {
    throw new Error('The authorized member impact is unavailable. Confirmation is blocked.')
  }
  const { affectedMembers, operation } = preview
  const isAboutAll = operation !== 'role_membership_set' && affectedMembers !== null
  if (isAboutAll && affectedMembers !== member_count) {
    throw new Error('The authorized member impact changed. Refresh the proposal before confirming.')
  }
}

function assertProposal({ capabilities, changes, spaces }: DraftPreview) {
  if (changes.spaces && !spaces) {
    throw new Error('The proposed Space impact is unavailable. Confirmation is blocked.')
  }
  if (changes.capabilities && !capabilities) {
    throw new Error('The proposed capability impact is unavailable. Confirmation is blocked.')
  }
}
