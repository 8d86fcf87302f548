import {
  anything,
  byMember,
  filledText,
  flag,
  having,
  listOf,
  nullable,
  oneOf,
  text,
  wholeNumber,
  type Check,
  type Checked,
} from '@shared/json/checks'
import { isRecord } from '@shared/json/records'

export const isAccessProfile = having(
  {
    /** "active" when access management is in force for this person. */
    phase: filledText,
    /** Rises with every change of anybody's access. */
    revision: wholeNumber(),
    capabilities: listOf(filledText),
  },
  /** May open the administration of Roles and Spaces. */
  { administration_entry: flag },
)
/** What the signed-in person may do on the deployment. */
export type AccessProfile = Checked<typeof isAccessProfile>

export const isAccessCapability = having({ key: text, label: text, group: text })
export type AccessCapability = Checked<typeof isAccessCapability>

/** What people can give. */
export type SpaceAccessLevel = 'reader' | 'writer' | 'manager'

const isSpaceGrant = having({ space_id: text, name: text, level: text })

/** Null where the person may not know the number. */
const count = nullable(wholeNumber())
/** Roles that came with the deployment are fixed; "super_admin" may do everything. */
const origin = { fixed: flag, default_key: nullable(text) }

export const isRoleSummary = having(
  { id: text, name: text },
  { ...origin, space_count: count, capability_count: count },
)
export type AccessRoleSummary = Checked<typeof isRoleSummary>

export const isAccessRole = having(
  {
    id: text,
    name: text,
    capabilities: listOf(text),
    /** A Role is saved whole: a level that this program does not know goes back as it came. */
    spaces: listOf(isSpaceGrant),
  },
  {
    ...origin,
    member_count: count,
    can_maintain: flag,
    /** False when the person may not see all of them. */
    spaces_complete: flag,
  },
)
export type AccessRole = Checked<typeof isAccessRole>

export const isRoleMember = having(
  { subject_id: text, email: text },
  { full_name: nullable(text), status: text },
)
export type AccessRoleMember = Checked<typeof isRoleMember>

export const isAccessSpace = having(
  {
    id: text,
    name: text,
    /** "deployment" when it is open to everybody. */
    audience: text,
  },
  { direct_manager_count: count, role_grant_count: count },
)
export type AccessSpace = Checked<typeof isAccessSpace>

export const isSpaceAssignment = byMember('kind', {
  role: having({ kind: oneOf(['role']), role_id: text, role_name: text, level: text }),
  direct: having(
    { kind: oneOf(['direct']), user_id: text, email: text, level: text },
    { subject_id: nullable(text), full_name: nullable(text), status: text },
  ),
})
export type SpaceAssignment = Checked<typeof isSpaceAssignment>

/** Lists of what somebody may do. A Role is never read this way: what was left out would be gone once it is saved. */
export const accessRows = { roles: having({ id: text, name: text }, origin), spaces: isSpaceGrant }

export const isOwnAccess = having({
  subject_id: text,
  roles: listOf(accessRows.roles),
  spaces: listOf(isSpaceGrant),
})
export type OwnAccess = Checked<typeof isOwnAccess>

export const isSubjectAccess = having({
  subject_id: text,
  subject: having({ display_name: nullable(text) }, { email: nullable(text), active: flag }),
  roles: listOf(having({ id: text, name: text })),
  capabilities: listOf(text),
  spaces: listOf(isSpaceGrant),
})
export type SubjectAccess = Checked<typeof isSubjectAccess>

export const isAccessPerson = having(
  { id: text, email: text },
  {
    /** Null until access has been given to them for the first time. */
    subject_id: nullable(text),
    full_name: nullable(text),
  },
)
export type AccessPerson = Checked<typeof isAccessPerson>

export const isAccessAccount = having(
  { id: text, email: text, status: text },
  { full_name: nullable(text) },
)
export type AccessAccount = Checked<typeof isAccessAccount>

/** A change of access; lists and records in it replace what was there. */
export type AccessCommand =
  | {
      kind: 'role_create'
      name: string
      capabilities: readonly string[]
      spaces: Readonly<Record<string, SpaceAccessLevel>>
      managed_scope: readonly string[]
    }
  | {
      kind: 'role_update'
      role_id: string
      name?: string
      capabilities?: readonly string[]
      spaces?: Readonly<Record<string, string>>
    }
  | { kind: 'role_delete'; role_id: string }
  | { kind: 'role_membership_set'; role_id: string; subject_id: string; present: boolean }
  | {
      kind: 'direct_space_grant_set'
      subject_id: string
      space_id: string
      /** Null takes the grant away. */
      level: SpaceAccessLevel | null
    }

export const isAccessDraft = having(
  {
    id: text,
    /** Another version is another proposal. */
    version: wholeNumber(1),
    /** The access revision that the change was prepared against. */
    base_revision: wholeNumber(),
    status: oneOf(['prepared', 'committed', 'discarded']),
  },
  { expires_at: text, receipt_id: nullable(text), preview: anything },
)
/** A change that waits to be confirmed, or no longer does. */
export type AccessDraft = Checked<typeof isAccessDraft>

export const isConfirmation = having({
  /** That of the receipt. */
  id: text,
  draft_id: text,
})

export const isAccessReceipt = having({
  id: text,
  draft_id: text,
  committed_revision: wholeNumber(),
})
/** Proves that a change was carried out. */
export type AccessReceipt = Checked<typeof isAccessReceipt>

export const isSecurityLogEvent = having(
  { id: text, occurred_at: text, event_name: text, outcome: text },
  {
    actor_user_id: nullable(text),
    target_id: nullable(text),
    revision: count,
    metadata: nullable(isRecord),
  },
)
export type SecurityLogEvent = Checked<typeof isSecurityLogEvent>

export const isSecurityLogPage = having(
  { events: listOf(isSecurityLogEvent) },
  { next_cursor: nullable(text) },
)

/** A page of a list, and where the next one begins. */
export const isPageOf = <Item>(isItem: Check<Item>) =>
  having({ items: listOf(isItem) }, { has_more: flag, next_offset: nullable(wholeNumber()) })
