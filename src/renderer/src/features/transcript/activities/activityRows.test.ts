/*
 * Checks the rows and the progress line built from lists of activities. Most cases sit in tables
 * that pair activities with the text expected, and `shown` flattens rows to that text so that
 * grouping, order and wording are compared at once. Fields that the flattened text leaves out,
 * such as command output ids and calendar changes, are checked on the row objects. The same
 * helpers build the activities for both row functions and for `liveProgressLabel`.
 */
import { describe, expect, test } from 'vitest'
import { liveActivityRows, namedActivityRows } from './activityRows'
import type { LiveActivity, LiveActivityKind } from './liveActivity'
import { liveProgressLabel } from './progressLabel'

/**
 * The result is 64 hexadecimal digits. The pending read and the running write below depend on
 * `isOperationId` accepting this form; short ids such as `1` serve where only equality matters.
 */
const OPERATION = 'ab'.repeat(32)
const UUID = '3f2504e0-4f89-41d3-9a0c-0305e82c3301'

/**
 * The extra fields are spread last, so they win over the kind and message given before them.
 */
const activity = (
  kind: LiveActivityKind,
  message: string,
  more: Partial<LiveActivity> = {},
): LiveActivity => ({
  kind,
  message,
  ...more,
})
/**
 * The message is empty by default, which makes a case show the wording that comes from the tool's
 * name alone.
 */
const call = (tool: string, message = '', more: Partial<LiveActivity> = {}) =>
  activity('tool_call', message, { tool, ...more })
/**
 * Without an operation id a read may join its neighbours; with one it gets its own row, once for
 * each id.
 */
const read = (message: string, operationId?: string) =>
  activity('reading', message, { operationId })

/** Rows as a person reads them, the bold part in stars. */
const shown = (activities: LiveActivity[], rowsOf = liveActivityRows) =>
  rowsOf(activities).map(({ prefix, label, emphasis }) => {
    // A prefix takes the stars even when the row is also marked for emphasis, so such a row does
    // not show its `emphasis` here.
    if (prefix) return `*${prefix}* ${label}`
    return emphasis ? `*${label}*` : label
  })

describe('rows', () => {
  // Some inputs are chosen for a rule that is easy to break. `read A.md ` differs from `Read a.md`
  // in case and a trailing space, yet must count as a repeat. The running write has a UUID as its
  // filename, so its label has to come from the path. The deletion arrives both as a tool call and
  // as a file change, and the two must agree closely enough to merge. The tool `constructor`
  // shares its name with an inherited object member and must still be treated as unknown.
  test.each<[string, LiveActivity[], string[]]>([
    [
      'neighbours share a row, each told once',
      [read('Read a.md'), read('Read b.md'), read('read A.md ')],
      ['*Read* a.md, b.md'],
    ],
    [
      'a row that ended is not joined again',
      [read('a.md'), activity('search', 'searching tides'), read('b.md')],
      ['*Read* a.md', '*Searching* tides', '*Read* b.md'],
    ],
    [
      'a status note parts its neighbours',
      [read('a.md'), activity('activity', 'Hm'), read('b.md')],
      ['*Read* a.md', '*Read* b.md'],
    ],
    [
      'an operation is told once',
      [read('a.md', '1'), read('a.md', '1'), read('a.md', '2')],
      ['*Read* a.md', '*Read* a.md'],
    ],
    [
      'a change without a name gives way to one with it',
      [activity('file_change', 'Edited document'), activity('file_change', 'Edited plan.md')],
      ['*Edited* plan.md'],
    ],
    [
      'a change without a name shows when it is all there is',
      [activity('file_change', 'Edited document')],
      ['*Edited* document'],
    ],
    [
      'a tool server keeps its row, wherever its calls come',
      [
        call('x', 'MCP', { mcpServer: 'GitHub', mcpTool: 'list_issues' }),
        read('a.md'),
        call('y', 'MCP', { mcpServer: 'GitHub', mcpTool: 'close_issue' }),
      ],
      ['*GitHub* List issues, Close issue', '*Read* a.md'],
    ],
    [
      'mail and computing keep theirs',
      [
        call('runCommand'),
        call('composeGmail', '', { action: 'running' }),
        call('writeFile', 'plot'),
        call('gmail_send'),
      ],
      ['*Computing* computing, plot', '*Gmail* Drafting email, Sending'],
    ],
    [
      'a provider is told once, however its calls are worded',
      [call('searchNotionPages', 'Searching Notion'), call('searchNotionPages')],
      ['*Fetching from Notion*'],
    ],
    [
      'what runs is replaced by how it ended',
      [
        call('editWorkflow', 'A', { action: 'running' }),
        call('editWorkflow', 'A', { action: 'edited' }),
      ],
      ['*Edited Workflow* A'],
    ],
    [
      'a pending read has no row',
      [call('readDocument', 'm', { action: 'running', operationId: OPERATION })],
      [],
    ],
    [
      'a running write names its file',
      [
        call('editDocument', 'm', {
          action: 'running',
          operationId: OPERATION,
          filename: UUID,
          path: 'team/plan.md',
        }),
      ],
      ['*Writing* plan.md'],
    ],
    [
      'deletions',
      [call('deletePath', 'Deleted a.md'), activity('file_change', 'Deleted a.md')],
      ['*Deleted* a.md'],
    ],
    ['a tool nobody knows', [call('constructor', 'Doing things')], ['Doing things']],
  ])('%s', (_rule, activities, expected) => expect(shown(activities)).toEqual(expected))

  test('only a command that ran on the computer has output to fetch', () => {
    // Each call builds a new row list, so one command cannot hide the next as a repeat.
    const command = (action: string, operationId: string) =>
      liveActivityRows([call('localRunCommand', 'm', { command: 'ls', action, operationId })])[0]
    expect(command('ran', UUID)).toMatchObject({
      label: 'Ran Command',
      command: 'ls',
      localOperationId: UUID,
    })
    // The id `o1` is not a UUID, so the row is still drawn but offers no output.
    expect(command('ran', 'o1')?.localOperationId).toBeUndefined()
    // The id is a valid UUID here, so it is the action that keeps it out of the row. `toEqual` is
    // needed because `toMatchObject` would accept an extra `localOperationId`.
    expect(command('denied', UUID)).toEqual({
      iconKey: 'computer',
      label: 'Command Not Run',
      command: 'ls',
      emphasis: true,
    })
  })

  test('activities that name a tool have rows of their own', () => {
    // `as const` keeps `provider` and `action` as literal types instead of widening them to
    // `string`.
    const calendarChange = {
      event_id: '1',
      operation_id: '2',
      provider: 'google',
      action: 'created',
    } as const
    // The first connection request gives way to the later one that names Slack, even with another
    // call between them. The two notification calls are alike but each keeps a row, and the last
    // read of `a.md` shows again because the named calls part it from the first.
    const activities = [
      read('a.md'),
      read('b.md'),
      call('requestConnection'),
      call('listConnectors'),
      call('requestConnection', 'm', { connectorLabel: 'Slack' }),
      call('updateEvent', 'Calendar event created: Planning', { calendarChange }),
      call('getNotification'),
      call('getNotification'),
      read('a.md'),
    ]
    expect(shown(activities, namedActivityRows)).toEqual([
      '*Read* a.md, b.md',
      'Checked connectors',
      'Requested Slack connection',
      'Calendar event created: Planning',
      'Reading notification',
      'Reading notification',
      '*Read* a.md',
    ])
    // Index 3 is the calendar row: the two opening reads share row 0, and the superseded request
    // has none.
    expect(namedActivityRows(activities)[3]).toMatchObject({ iconKey: 'calendar', calendarChange })
  })
})

describe('the progress line', () => {
  // The tool and file stay fixed, so differences between the labels come from the state of the
  // operation.
  const local = (localOperationState: LiveActivity['localOperationState']) =>
    call('localEdit', 'm', { localOperationState, filename: 'a.md' })
  // Position and phase both matter here. An operation awaiting approval wins over a later success
  // and over `thinking`, and a warning also wins over `thinking`. `responding` hides finished
  // work. Without a phase the later read replaces the finished edit, and an empty list still gives
  // a label. A message that only repeats the path, as with `a/b`, falls back to `Working`.
  test.each<[LiveActivity[], 'thinking' | 'responding' | undefined, string]>([
    [[], undefined, 'Searching in Loomwell'],
    [[], 'thinking', 'Thinking'],
    [[local('awaiting_approval'), local('succeeded')], 'thinking', 'Waiting for approval'],
    [[local('succeeded'), read('a')], 'responding', 'Responding'],
    [[local('succeeded')], undefined, 'Edited a.md'],
    [[local('succeeded'), read('a')], undefined, 'Reading'],
    [[activity('warning', 'Retrying')], 'thinking', 'Retrying'],
    [[activity('file_change', 'a', { action: 'deleted' })], undefined, 'Deleting file'],
    [[call('searchGoogleDriveItems', 'm', { action: 'unconfirmed' })], undefined, 'Working'],
    [
      [call('searchGoogleMailMessages', 'tides', { action: 'running' })],
      undefined,
      'Search Gmail tides',
    ],
    [[call('composeGmail', 'm', { action: 'running' })], undefined, 'Drafting email in Gmail'],
    [
      [call('launch_subagent', 'm'), call('get_subagent', 'm')],
      undefined,
      'Agents · Requesting launch, Checking',
    ],
    [[call('createDirectory', 'createDirectory')], undefined, 'Creating folder'],
    [[call('custom', 'Using Tools')], undefined, 'Using tool: custom'],
    [[call('custom', 'a/b', { path: 'a/b' })], undefined, 'Working'],
    [[call('custom', 'Counting')], undefined, 'Counting'],
  ])('%#: %o', (activities, phase, label) =>
    expect(liveProgressLabel(activities, phase)).toBe(label),
  )
})
