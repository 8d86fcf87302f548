/*
 * Turns a parsed preview, together with the Role as it stands now, into the labelled lines a
 * person reads before confirming. The operation picks a function from ROWS for the opening lines;
 * capability and Space lines are then added for everything but direct grants. Differences that the
 * deployment spells out are preferred, and otherwise they are worked out by comparing the current
 * Role with the proposed one. Nothing is fetched here: while the Role is null the lines hold
 * loading texts, and calling again with the Role fills them in.
 */
import { counted } from '@shared/text/counted'
import type { AccessRole } from '@renderer/services/loomwell/access/accessRecords'
import { capabilityList } from '../capabilities/capabilityLabels'
import type { DraftPreview, NamedPerson } from './draftPreview'
import type { SpaceNames } from './reviewContext'

export interface PreviewRow {
  label: string
  /** What it was before. */
  from?: string
  value: string
  /** Tells apart what has the same value. */
  detail?: string
}

interface ReviewSubject {
  preview: DraftPreview
  /** Null until it is loaded. */
  role: AccessRole | null
  /** The Role could not be read. */
  isMissing?: boolean
  /** As they were chosen; else the deployment names them. */
  person?: NamedPerson | null
  /**
   * Names by Space id, used for Spaces that the current Role does not have and so cannot name.
   */
  spaceNames?: SpaceNames
}

/** "Reader" for "reader". */
export const levelName = (level: string | null | undefined): string =>
  level ? level.charAt(0).toUpperCase() + level.slice(1) : 'None'

/**
 * Null, undefined and an empty level all become "None", so both sides are always filled: a Space
 * going from "reader" to null reads "Reader → None".
 */
const change = (label: string, from: string | null | undefined, to: string | null | undefined) => ({
  label,
  from: levelName(from),
  value: levelName(to),
})

const impactOf = (
  { isMissing, role }: ReviewSubject,
  describe: (memberCount: number) => string,
) => {
  // Testing the type and not the truth of the count lets 0 members through to describe. A Role
  // that is loaded but has no count gives "Unavailable", since waiting longer would not bring one.
  if (typeof role?.member_count === 'number') return describe(role.member_count)
  return role || isMissing ? MISSING : 'Loading authorized member impact…'
}
const MISSING = 'Unavailable'

/** What a person reads before they confirm a change of access. */
export function previewRows(subject: ReviewSubject): PreviewRow[] {
  const describe = ROWS[subject.preview.operation]
  // An operation without an entry in ROWS starts with no lines, but capability and Space lines may
  // still follow from the preview.
  const rows = describe?.(subject) ?? []
  // A direct grant already has its own "Access" line, and no Role takes part in it.
  if (subject.preview.operation !== 'direct_space_grant_set') {
    rows.push(...capabilityRows(subject), ...spaceRows(subject))
  }
  // The list is never empty, so an operation such as "role_merge" that yields no lines still shows
  // that something is about to change.
  return rows.length > 0 ? rows : [{ label: 'Change', value: 'Access change' }]
}

const roleRow = ({ isMissing, role }: ReviewSubject) => ({
  label: 'Role',
  value: role?.name ?? (isMissing ? MISSING : 'Loading Role…'),
})

const personRow = ({ email, name }: NamedPerson) => ({
  label: 'Person',
  value: name,
  detail: email,
})

const ROWS: Readonly<Record<string, (subject: ReviewSubject) => PreviewRow[]>> = {
  direct_space_grant_set({ preview, ...subject }) {
    // The person chosen in the app goes before the one the deployment names; with neither, the
    // line is left out.
    const person = subject.person ?? preview.person
    return [
      { label: 'Change', value: 'Update direct Space access' },
      { label: 'Space', value: preview.spaceName ?? 'Space' },
      ...(person ? [personRow(person)] : []),
      change('Access', preview.from, preview.to),
    ]
  },
  role_create: ({ preview }) => [
    { label: 'Change', value: 'Create Role' },
    { label: 'Name', value: preview.name ?? '' },
    {
      label: 'Impact',
      value: 'No current members. Future members receive this complete Role bundle.',
    },
  ],
  role_update: (subject) => {
    const { preview, role } = subject
    // The old name comes from the loaded Role and the new one from the preview. The line is used
    // only if the preview says that the name changes.
    const rename = { label: 'Name', from: role?.name ?? 'Current Role', value: preview.name ?? '' }
    return [
      { label: 'Change', value: 'Update Role' },
      roleRow(subject),
      ...(preview.changes.name ? [rename] : []),
      {
        label: 'Impact',
        value: impactOf(
          subject,
          (count) =>
            `${counted(count, 'current member')}. Changes apply to all current and future members.`,
        ),
      },
    ]
  },
  role_delete: (subject) => [
    { label: 'Change', value: 'Delete Role' },
    roleRow(subject),
    {
      label: 'Impact',
      value: impactOf(
        subject,
        (count) =>
          `${counted(count, 'current member loses', 'current members lose')} this Role bundle. The Role can no longer be assigned.`,
      ),
    },
  ],
  role_membership_set: (subject) => {
    const { preview, role } = subject
    const person = subject.person ?? preview.person ?? { name: 'Selected person' }
    const { changesMembership, joins } = preview
    // Without a Role this is undefined and the line is left out below. A Role without Spaces gives
    // an empty string, which becomes "None".
    const spaces = role?.spaces.map(({ name, level }) => `${name}: ${levelName(level)}`).join('; ')
    const movement = joins ? 'Add person to Role' : 'Remove person from Role'
    return [
      { label: 'Change', value: changesMembership ? movement : 'No membership change' },
      roleRow(subject),
      personRow(person),
      { label: 'Impact', value: membershipImpact(preview) },
      ...(role && preview.showsCapabilities
        ? [{ label: 'Role capabilities', value: capabilityList(role.capabilities) }]
        : []),
      ...(role ? [{ label: 'Role Space access', value: spaces || 'None' }] : []),
    ]
  },
}

function membershipImpact({ changesMembership, joins }: DraftPreview): string {
  if (!changesMembership) {
    return joins
      ? 'This person is already a member of this Role. No access will change.'
      : 'This person is not a member of this Role. No access will change.'
  }
  return joins
    ? 'This person receives the complete Role bundle, including future changes to it.'
    : 'This person loses this Role bundle. Other access sources are not changed.'
}

function capabilityRows({ preview, role }: ReviewSubject): PreviewRow[] {
  // Lists from the deployment win even when both are empty; the comparison is used only when they
  // are null.
  const { added, removed } = preview.capabilityChanges ?? capabilityChanges(preview, role)
  return [
    ...(added.length > 0 ? [{ label: 'Grant capabilities', value: capabilityList(added) }] : []),
    ...(removed.length > 0
      ? [{ label: 'Remove capabilities', value: capabilityList(removed) }]
      : []),
  ]
}

/** For deployments that do not say what changes. */
function capabilityChanges(
  { capabilities, changes, operation }: DraftPreview,
  role: AccessRole | null,
): { added: readonly string[]; removed: readonly string[] } {
  const before = role?.capabilities ?? []
  if (operation === 'role_delete') return { added: [], removed: before }
  // An update needs the loaded Role: compared with an empty list, every capability it already
  // gives would look newly granted. A new Role has nothing before it, so there the empty list is
  // right.
  const isKnown = operation === 'role_create' || (role && changes.capabilities)
  if (!isKnown || !capabilities) return { added: [], removed: [] }
  return {
    added: capabilities.filter((key) => !before.includes(key)),
    removed: before.filter((key) => !capabilities.includes(key)),
  }
}

function spaceRows({ preview, role, spaceNames = {} }: ReviewSubject): PreviewRow[] {
  const { changes, operation, spaceChanges, spaces } = preview
  // An empty list counts as an answer too and gives no Space lines, without falling back to the
  // comparison.
  if (spaceChanges) {
    return spaceChanges.map(({ name, from, to }) => change(name || 'Space', from, to))
  }
  const isReplaced = operation === 'role_update' && changes.spaces && role
  if (operation !== 'role_create' && operation !== 'role_delete' && !isReplaced) return []
  const before = new Map(role?.spaces.map((grant) => [grant.space_id, grant]))
  const after: Readonly<Record<string, unknown>> = operation === 'role_delete' ? {} : (spaces ?? {})
  // Ids from both sides are joined, so that added and removed Spaces both appear. With Sales as
  // reader before, and Sales as reader and Board as manager after, Sales is filtered out as
  // unchanged and "Board: None → Manager" remains.
  return [...new Set([...before.keys(), ...Object.keys(after)])]
    .map((id) => {
      // Levels arrive unchecked, so anything but a string is read as no access.
      const to = after[id]
      const name = before.get(id)?.name ?? spaceNames[id] ?? 'Added Space'
      return change(name, before.get(id)?.level, typeof to === 'string' ? to : null)
    })
    .filter(({ from, value }) => from !== value)
}
