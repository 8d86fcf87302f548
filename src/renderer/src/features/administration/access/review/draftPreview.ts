import { having, listOf, nullable, text, type Check, type Checked } from '@shared/json/checks'
import { isRecord, recordOf, textOf } from '@shared/json/records'
import type { AccessDraft } from '@renderer/services/loomwell/access/accessRecords'

const isSpaceChange = having(
  {},
  { space_id: text, name: text, from: nullable(text), to: nullable(text) },
)
type SpaceChange = Checked<typeof isSpaceChange>

/** Colleagues may share a name: the address says who is meant. */
export interface NamedPerson {
  name: string
  email?: string
}

/** What a change would do, as the deployment describes it. Null is what it does not say. */
export interface DraftPreview {
  operation: string
  roleId: string | null
  name: string | null
  /** What the change of a Role is about. */
  changes: { name: boolean; capabilities: boolean; spaces: boolean }
  /** All that the Role will give. */
  capabilities: readonly string[] | null
  spaces: Readonly<Record<string, unknown>> | null
  spaceChanges: readonly SpaceChange[] | null
  capabilityChanges: { added: readonly string[]; removed: readonly string[] } | null
  affectedMembers: number | null
  /** Whether somebody joins or leaves the Role, and false when they are in it, or out of it, already. */
  joins: boolean
  changesMembership: boolean
  person: NamedPerson | null
  /** False when the person may not see what the Role allows. */
  showsCapabilities: boolean
  spaceName: string | null
  from: string | null
  to: string | null
}

const orNull = <T>(check: Check<T>, value: unknown): T | null => (check(value) ? value : null)
const isTexts = listOf(text)

function namedPerson(value: unknown): NamedPerson | null {
  const { display_name, email } = recordOf(value)
  return nameWith(textOf(value) || textOf(display_name), textOf(email))
}

/** Without a name the address takes its place. */
export function nameWith(name?: string | null, email?: string | null): NamedPerson | null {
  if (!name) return email ? { name: email } : null
  return email ? { name, email } : { name }
}

export function previewOf({ preview }: Pick<AccessDraft, 'preview'>): DraftPreview {
  const draft = recordOf(preview)
  const changed = recordOf(draft.changed)
  const proposed = recordOf(draft.proposed)
  const isNew = draft.operation === 'role_create'
  return {
    operation: textOf(draft.operation) ?? '',
    roleId: textOf(draft.role_id) || textOf(recordOf(draft.current).id) || null,
    name: textOf(draft.name) ?? null,
    changes: {
      name: changed.name === true,
      capabilities: changed.capabilities === true,
      spaces: changed.spaces === true,
    },
    capabilities: orNull(isTexts, isNew ? draft.capabilities : proposed.capabilities),
    spaces: orNull(isRecord, isNew ? draft.space_changes : proposed.spaces),
    spaceChanges: orNull(listOf(isSpaceChange), draft.space_change_rows),
    capabilityChanges: isRecord(draft.capability_changes)
      ? {
          added: orNull(isTexts, draft.capability_changes.added) ?? [],
          removed: orNull(isTexts, draft.capability_changes.removed) ?? [],
        }
      : null,
    affectedMembers:
      typeof draft.affected_member_count === 'number' ? draft.affected_member_count : null,
    joins: draft.present === true,
    changesMembership: draft.membership_changed !== false,
    person: namedPerson(draft.person),
    showsCapabilities: draft.bundle_capability_count !== null,
    spaceName: textOf(draft.space_name) || null,
    from: textOf(draft.from) || null,
    to: textOf(draft.to) || null,
  }
}
