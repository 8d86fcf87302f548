/*
 * Tests how a stored turn is split into its answer, its remaining work, its Drive searches and its
 * results, so that nothing appears in two places. Raw records pass through the same normalizers
 * that the code under test relies on for its types, and `showStoredTurn` then gets them together
 * with what the message knows.
 */
import { describe, expect, test } from 'vitest'
import type { FileChange } from '../activities/fileChange'
import { normalizeTurnPresentation } from '../turnWork/history'
import { normalizeItems } from '../turnWork/items'
import { showStoredTurn } from './shownTurn'

const operation_id = 'ab'.repeat(32)
const said = (text: string, display_state?: string) => ({
  kind: 'assistant_text',
  text,
  display_state,
})
const did = (payload: object) => ({ kind: 'activity', payload: { message: 'm', ...payload } })
const read = did({ type: 'file_read', path: 'team/a.md' })

/**
 * Items get the ids i0, i1 and so on by position, which the expectations below refer to, and
 * sequences that start at 1.
 */
const historyOf = (status: string, items: object[], more: object = {}) => ({
  presentation: normalizeTurnPresentation({ presentation_id: 'p', status, ...more }),
  items: normalizeItems(
    items.map((item, at) => ({ id: `i${at}`, work_sequence: at + 1, ...item })),
  ),
})

describe('the answer', () => {
  // The columns are the case, the status, the items, extra fields of the record, the expected
  // answer and the ids that stay in the work. In the case that never began, the last item is a
  // file read, so no text counts as the answer; as the turn failed, the message's text isn't used
  // in its place either. With no items at all, a turn that succeeded does fall back to that text.
  test.each<[string, string, object[], object, string | undefined, string[]]>([
    [
      'of a finished turn',
      'succeeded',
      [said('Hm.'), read, said('Yes.', 'final')],
      {},
      'Yes.',
      ['i0', 'i1'],
    ],
    ['as the record has it', 'succeeded', [read], { final_answer_text: 'Yes.' }, 'Yes.', ['i0']],
    ['that nothing calls final', 'succeeded', [read, said('Yes.')], {}, 'Yes.', ['i0']],
    ['that a stop cut off', 'stopped', [read, said('The first')], {}, 'The first', ['i0']],
    [
      'that a failure cut off',
      'failed',
      [read, said('The first', 'final')],
      {},
      'The first',
      ['i0'],
    ],
    [
      'that never began',
      'failed',
      [said('I look.', 'preamble'), read],
      {},
      undefined,
      ['i0', 'i1'],
    ],
    ['that is being written', 'running', [read, said('The fir')], {}, 'The fir', ['i0']],
    ['before the work is known', 'succeeded', [], {}, 'As in the message', []],
  ])('%s is shown once', (_case, status, items, record, answer, work) => {
    const turn = showStoredTurn(historyOf(status, items, record), { text: 'As in the message' })
    expect([turn.answer, turn.work.map(({ id }) => id)]).toEqual([answer, work])
  })
})

test('the message adds the file changes that the work does not tell of', () => {
  const changed = (path: string, revision?: string): FileChange => ({
    action: 'edited',
    path,
    filename: path,
    comparisonRef: revision
      ? {
          node_id: '3f2504e0-4f89-41d3-9a0c-0305e82c3301',
          before_revision: null,
          after_revision: revision,
        }
      : undefined,
  })
  // Only a.md carries a revision here. It is therefore matched with the message's changes by node
  // and revision, while b.md is matched by action and path.
  const edited = (path: string) => ({
    ...did({ type: 'file_change', tool: 'editDocument', action: 'edited', path }),
    file_changes: [changed(path, path === 'a.md' ? 'r1' : undefined)],
  })
  // The source path equals one of the edited files, so digest.flow is left out of the file changes
  // and appears only as a workflow output.
  const workflow_outputs = [
    {
      availability: 'available',
      workflow_id: '3f2504e0-4f89-41d3-9a0c-0305e82c3301',
      binding_id: '3f2504e0-4f89-41d3-9a0c-0305e82c3302',
      title: 'Digest',
      action: 'edited',
      validation_state: 'validated',
      issue_count: 0,
      document_id: 'd',
      source_path: 'digest.flow',
      observed_revision: 'r',
    },
  ]
  const { results } = showStoredTurn(
    historyOf('succeeded', [edited('a.md'), edited('b.md'), edited('digest.flow')], {
      workflow_outputs,
    }),
    {
      fileChanges: [changed('a.md', 'r1'), changed('a.md', 'r2'), changed('b.md'), changed('c.md')],
    },
  )
  // The work's changes come first. Of the message's four, a.md at r1 and b.md are known already;
  // a.md at r2 is another revision and c.md another path, so these two are appended.
  expect(
    results.fileChanges.map(({ path, comparisonRef: reference }) => [
      path,
      reference?.after_revision,
    ]),
  ).toEqual([
    ['a.md', 'r1'],
    ['b.md', undefined],
    ['a.md', 'r2'],
    ['c.md', undefined],
  ])
  expect(results.workflowOutputs).toHaveLength(1)
})

test('results stand below the answer, but not twice', () => {
  const sent = (notification_id: string) =>
    did({ type: 'notification_sent', notification_id, recipient_name: notification_id })
  // The search still says it is running although the turn has succeeded, which is why it is
  // expected as not confirmed.
  const searched = did({
    type: 'tool_call',
    tool: 'searchGoogleDriveItems',
    action: 'running',
    operation_id,
  })
  const items = [sent('Ines'), sent('Maria'), searched]
  const turn = showStoredTurn(historyOf('succeeded', items), {
    cardNotificationIds: new Set(['Ines']),
  })
  // The first notification is shown as a card elsewhere and is dropped before anything else is
  // worked out, so it is missing from the rows and from the work.
  expect(turn.results.rows.map(({ label }) => label)).toEqual(['Notification sent to Maria'])
  expect(turn.work).toEqual([])
  expect(turn.driveSearches).toMatchObject([
    { prefix: 'Drive search not confirmed for', label: 'm' },
  ])
  // While a turn runs, its notifications stay in the work and no result rows are made.
  expect(showStoredTurn(historyOf('running', items)).results.rows).toEqual([])
})
