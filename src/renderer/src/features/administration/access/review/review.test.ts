/*
 * Checks what people are told about a change of access and when a change is held back. The first
 * table runs raw previews through previewOf and previewRows and compares the resulting lines as
 * plain text. The other two put a small fake deployment behind loadCompleteRole and
 * loadReviewContext, and expect a refusal when the Role cannot be read completely or does not
 * match the preview.
 */
import { expect, it } from 'vitest'
import type {
  AccessDraft,
  AccessRole,
  AccessRoleSummary,
} from '@renderer/services/loomwell/access/accessRecords'
import { loadCompleteRole } from './completeRole'
import { previewOf } from './draftPreview'
import { previewRows } from './previewRows'
import { loadReviewContext } from './reviewContext'

/**
 * The current state in all the tables. It has Sales but not Board, so a line about Board has to
 * get its name from elsewhere.
 */
const role: AccessRole = {
  id: 'field',
  name: 'Field',
  capabilities: ['view_usage'],
  spaces: [{ space_id: 'sales', name: 'Sales', level: 'reader' }],
  member_count: 2,
}
/**
 * The base revision 7 is the one that the fake deployment reports by default, so a refusal in the
 * last table comes from the preview and not from a changed revision.
 */
const draftOf = (preview: object): AccessDraft => ({
  id: 'draft',
  version: 1,
  base_revision: 7,
  status: 'prepared',
  preview,
})
const aboutRole = { role_id: 'field', name: 'Field' }

// Each case holds its title, the preview as the deployment would send it and the expected lines in
// order. The second case has no lists of changes, so its lines show the comparison with the Role
// above: view_usage goes, see_stars comes, and Sales is unchanged and left out.
it.each([
  [
    'a change that the deployment spells out',
    {
      ...aboutRole,
      operation: 'role_update',
      changed: { name: true, spaces: true },
      name: 'Outdoors',
      capability_changes: { added: ['view_access'], removed: [] },
      space_change_rows: [{ space_id: 'sales', name: 'Sales', from: 'reader', to: null }],
    },
    [
      'Change: Update Role',
      'Role: Field',
      'Name: Field → Outdoors',
      'Impact: 2 current members. Changes apply to all current and future members.',
      'Grant capabilities: View Access',
      'Sales: Reader → None',
    ],
  ],
  [
    'the same from an older deployment, which only says how the Role will be',
    {
      ...aboutRole,
      operation: 'role_update',
      changed: { capabilities: true, spaces: true },
      proposed: { capabilities: ['see_stars'], spaces: { sales: 'reader', board: 'manager' } },
    },
    [
      'Change: Update Role',
      'Role: Field',
      'Impact: 2 current members. Changes apply to all current and future members.',
      'Grant capabilities: see stars',
      'Remove capabilities: View Usage',
      'Board: None → Manager',
    ],
  ],
  [
    'all that goes with a Role',
    { ...aboutRole, operation: 'role_delete' },
    [
      'Change: Delete Role',
      'Role: Field',
      'Impact: 2 current members lose this Role bundle. The Role can no longer be assigned.',
      'Remove capabilities: View Usage',
      'Sales: Reader → None',
    ],
  ],
  [
    'that nothing changes for a member',
    {
      ...aboutRole,
      operation: 'role_membership_set',
      present: true,
      membership_changed: false,
      person: { email: 'ann@a.example' },
      bundle_capability_count: null,
    },
    [
      'Change: No membership change',
      'Role: Field',
      'Person: ann@a.example',
      'Impact: This person is already a member of this Role. No access will change.',
      'Role Space access: Sales: Reader',
    ],
  ],
  [
    'which of two namesakes gets into a Space',
    {
      operation: 'direct_space_grant_set',
      space_name: 'Sales',
      person: { display_name: 'Ann Berg', email: 'ann.2@a.example' },
      to: 'reader',
    },
    [
      'Change: Update direct Space access',
      'Space: Sales',
      'Person: Ann Berg, ann.2@a.example',
      'Access: None → Reader',
    ],
  ],
  ['something unknown', { operation: 'role_merge' }, ['Change: Access change']],
])('says %s', (_, preview, expected) => {
  // No person is passed in, so the lines have to take the one in the preview.
  const rows = previewRows({
    preview: previewOf({ preview }),
    role,
    spaceNames: { board: 'Board' },
  })
  expect(
    rows.map(({ detail, from, label, value }) => {
      // Joins a row into one string, for example "Access: None → Reader", with the detail after a
      // comma.
      const text = from ? `${from} → ${value}` : value
      return `${label}: ${detail ? `${text}, ${detail}` : text}`
    }),
  ).toEqual(expected)
})

/**
 * One Space agrees with the Role above. A null capability_count means the number is not known, and
 * the check for completeness then leaves it out.
 */
const summary: AccessRoleSummary = {
  id: 'field',
  name: 'Field',
  space_count: 1,
  capability_count: null,
}

/** Roles stand on pages of one, so that the wanted one is found late. */
function deployment({ found = summary, before = 0, revisions = [7, 7, 7] } = {}) {
  // The copy keeps shift from emptying the caller's list. With [7, 8] the check before reading the
  // Role passes and the one after it fails; once the list is used up, the answer is 7 again.
  const left = [...revisions]
  return {
    getProfile: async () => ({
      phase: 'active',
      revision: left.shift() ?? 7,
      capabilities: [],
    }),
    getRole: async () => role,
    // There is always said to be more, so a Role that is not found ends the search only through
    // its limit of 20 pages. Offset 19 is the twentieth page and is still read; offset 20 is not.
    listRoles: async ({ offset = 0 } = {}) => ({
      items: offset === before ? [found] : [],
      has_more: true,
      next_offset: offset + 1,
    }),
  }
}

it.each([
  ['on the last page that is looked at', { before: 19 }, true],
  ['not further on', { before: 20 }, false],
  ['not with Spaces that are not shown', { found: { ...summary, space_count: 2 } }, false],
  ['not while access changes', { revisions: [7, 8] }, false],
])('takes a Role for complete %s', async (_, options, isComplete) => {
  const loading = loadCompleteRole(deployment(options), 'field', 7)
  // getRole hands out the same object every time, so toBe also shows that the Role is returned as
  // it was read.
  await (isComplete
    ? expect(loading).resolves.toBe(role)
    : expect(loading).rejects.toThrow(/could not be verified|Access changed/))
})

// Each preview disagrees with the Role in one way: 3 members against its 2, a Board that nothing
// names, a change of Spaces without the proposed ones, or an empty role_id, which previewOf turns
// into null.
it.each([
  ['other members than it says', { affected_member_count: 3 }, 'member impact changed'],
  ['Spaces without a name', { proposed: { spaces: { board: 'reader' } } }, 'named Space impact'],
  ['Spaces that it keeps to itself', { changed: { spaces: true } }, 'proposed Space impact'],
  ['an unknown Role', { role_id: '' }, 'authorized Role impact'],
])('lets nobody confirm a change with %s', async (_, preview, refusal) => {
  // The case is spread last so that it can override the defaults, as the empty role_id does.
  const draft = draftOf({ ...aboutRole, operation: 'role_update', ...preview })
  await expect(loadReviewContext(deployment(), draft)).rejects.toThrow(refusal)
})
