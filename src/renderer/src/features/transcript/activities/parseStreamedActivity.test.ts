/*
 * Checks how one streamed payload becomes a row, and how rows, reads and tool names are worded for
 * people. The first table runs through the kinds of payload that liveActivityFromStream tells
 * apart, including ones it must refuse. A separate case looks for a credential in the results of
 * several branches, and the remaining tables call the wording functions directly.
 */
import { describe, expect, test } from 'vitest'
import type { ActivityPayload } from './activityPayload'
import {
  humanizeToolName,
  liveActivityText,
  searchActivityLabel,
  userFacingActivityMessage,
} from './activityMessages'
import type { LiveActivity } from './liveActivity'
import { liveActivityFromStream } from './parseStreamedActivity'
import { liveActivityFromReadActivity, readActivityFromStream } from './readActivities'

/**
 * 64 hexadecimal digits, which passes as an operation id; the case that slices one off has 63 and
 * does not.
 */
const OPERATION = 'ab'.repeat(32)
/**
 * Used as a filename below, to show that a bare id is not shown as a file's name.
 */
const FILE_ID = '3f2504e0-4f89-41d3-9a0c-0305e82c3301'

/**
 * The four members that a calendar change must have, and a title for the message.
 */
const change = {
  event_id: 'event-1',
  operation_id: 'operation-1',
  provider: 'google',
  action: 'updated',
  title: 'Planning',
}

describe('the row of a reported activity', () => {
  // Each case gives a name, a payload and the members that matter in the row; undefined in the
  // last place means that no row may result.
  test.each<[string, ActivityPayload, Partial<LiveActivity> | undefined]>([
    [
      'a confirmed calendar change',
      { activity: 'tool_call', tool: 'updateEvent', message: 'x', calendar_change: change },
      {
        kind: 'tool_call',
        message: 'Calendar event updated: Planning',
        action: 'confirmed',
        operationId: 'operation-1',
        calendarChange: change as LiveActivity['calendarChange'],
      },
    ],
    [
      'a calendar change without its event is an ordinary call',
      { activity: 'tool_call', message: 'Updating', calendar_change: { ...change, event_id: '' } },
      { message: 'Updating', calendarChange: undefined },
    ],
    ['a read has a record of its own', { activity: 'file_read', message: 'a.md' }, undefined],
    ['anything counted is a read', { activity: 'tool_call', message: 'a.md', count: 0 }, undefined],
    [
      'a notification to nobody in particular',
      { activity: 'notification_sent', recipient_name: ' ', notification_id: ' n1 ' },
      { kind: 'notification_sent', message: 'Notification sent to teammate', notificationId: 'n1' },
    ],
    [
      'a request to connect an application',
      { activity: 'connector_connection_request', label: ' Slack ', operation_id: 'o1' },
      {
        message: 'Requested Slack connection',
        tool: 'requestConnection',
        connectorLabel: 'Slack',
        connectorOperationId: 'o1',
      },
    ],
    [
      'a search with its operation',
      {
        activity: 'search',
        tool: 'web_search',
        state: 'running',
        operation_id: OPERATION,
        message: 'tides ',
      },
      { kind: 'search', message: 'tides ', searchState: 'running', operationId: OPERATION },
    ],
    [
      'a search whose operation id is one digit short',
      {
        activity: 'search',
        tool: 'web_search',
        state: 'running',
        operation_id: OPERATION.slice(1),
        message: 'tides ',
      },
      { kind: 'search', message: 'tides', searchState: undefined },
    ],
    [
      'a search that waits',
      {
        activity: 'search',
        tool: 'web_search',
        state: 'queued',
        operation_id: OPERATION,
        message: 'tides',
      },
      { kind: 'search', searchState: undefined },
    ],
    [
      'a file that runs late',
      {
        activity: 'tool_call',
        tool: 'localWrite',
        state: 'succeeded',
        path: 'C:\\notes\\plan.md',
        call_id: 'c1',
        late_receipt: true,
      },
      {
        message: 'Created plan.md',
        localOperationState: 'succeeded',
        localCallId: 'c1',
        lateReceipt: true,
      },
    ],
    [
      'a command without a file',
      { tool: 'localRunCommand', state: 'succeeded', command: null, command_detail: 'ls' },
      { message: 'Ran Command file', command: 'ls' },
    ],
    [
      'a mail search keeps the wording of the deployment',
      {
        activity: 'tool_call',
        tool: 'searchGoogleMailMessages',
        action: 'running',
        message: 'searchGoogleMailMessages',
        call_id: 'c1',
      },
      { message: 'searchGoogleMailMessages', localCallId: 'c1' },
    ],
    [
      'a tool that says only its name',
      {
        activity: 'tool_call',
        tool: 'readGoogleSheetValues',
        message: 'readGoogleSheetValues',
        call_id: 'c1',
      },
      { message: 'Google', localCallId: undefined },
    ],
    [
      'half a tool server',
      { activity: 'tool_call', tool: 't', message: 'MCP', mcp_server: 'GitHub', mcp_tool: ' ' },
      { mcpServer: undefined },
    ],
    ['a blank message', { activity: 'tool_call', message: ' ' }, undefined],
    [
      'an unknown kind',
      { activity: 'pondering', message: 'Hm' },
      { kind: 'activity', message: 'Hm' },
    ],
  ])('%s', (_case, payload, expected) => {
    const activity = liveActivityFromStream(payload)
    // Returns early, since a refused payload has no members to compare.
    if (!expected) return expect(activity).toBeUndefined()
    // Laying the expected members over the row must change nothing, so members that a case leaves
    // out are not checked. One expected as undefined is: a row with localCallId "c1" would differ
    // from the overlay.
    expect({ ...activity, ...expected }).toEqual(activity)
  })

  test('no credential reaches a row, wherever the deployment wrote it', () => {
    const secret = 'Bearer s3cr3t-t0ken'
    // The payloads take different branches: an ordinary call, a local command, a search, a
    // notification and a connection request. Each branch masks its own text, so a new branch needs
    // an entry here.
    const payloads: ActivityPayload[] = [
      { activity: 'tool_call', message: `Calling with ${secret}`, command: `curl -H "${secret}"` },
      { tool: 'localRunCommand', state: 'running', command: `curl -H "${secret}"` },
      {
        activity: 'search',
        tool: 'web_search',
        state: 'running',
        operation_id: OPERATION,
        message: secret,
      },
      { activity: 'notification_sent', recipient_name: secret },
      { activity: 'connector_connection_request', label: 'x', operation_id: '1', message: secret },
    ]
    const rows = payloads.map((payload) => liveActivityFromStream(payload))
    // A payload that gave no row would pass the next check without proving anything.
    expect(rows).not.toContain(undefined)
    // Messages and commands are joined into one text, where an absent command adds nothing.
    expect(rows.flatMap((row) => [row?.message, row?.command]).join()).not.toContain('s3cr3t')
  })
})

test('reads are named by their file, and old deployments number them', () => {
  // Runs both steps, from payload to read and from read to row, and gives undefined when the
  // payload is not a read.
  const nameOf = (payload: ActivityPayload) => {
    const read = readActivityFromStream(payload)
    return read && liveActivityFromReadActivity(read).message
  }
  // Letter case and extra spaces do not matter in the older form, which has no `activity`.
  expect(readActivityFromStream({ message: 'READ FILE:  3' })?.count).toBe(3)
  // The whole message must fit the form; a word after the number makes it something else.
  expect(readActivityFromStream({ message: 'read file: 3 times' })).toBeUndefined()
  // The number goes into the count and not into the wording.
  expect(nameOf({ message: 'read file: 3' })).toBe('Read file')
  // The filename is an id, so the last segment of the path names the file.
  expect(
    nameOf({ activity: 'file_read', message: 'm', filename: FILE_ID, path: 'space/plan.md' }),
  ).toBe('Read plan.md')
  // Without any file, the message itself says what was read.
  expect(nameOf({ activity: 'file_read', message: 'the plan', path: null })).toBe('Read the plan')
})

// Each case gives the tool, its message, the paths and the wording. A message that merely repeats
// the tool's name is replaced, while "Deleted the draft" is kept. A copy is named by its
// destination and a deletion by its path, even if both are given. The tool "constructor" guards
// against a lookup that finds inherited members of an object.
test.each([
  [undefined, ' as it is ', {}, 'as it is'],
  ['localRead', 'x', { path: 'C:\\a\\b.txt' }, 'b.txt'],
  ['localRead', 'x', {}, 'file'],
  ['searchDocuments', 'Lookup invoices', {}, 'Searching invoices'],
  ['searchDocuments', 'Searched Loomwell for:  invoices ', {}, 'Searching for invoices'],
  ['searchDocuments', 'searched loomwell for: ', {}, 'Searching'],
  ['listTree', 'Loomwell', { path: ' ', destinationPath: 'team' }, 'Searching team'],
  ['listTree', 'Loomwell', {}, 'Searching files'],
  ['createDirectory', '', { path: 'team/q1' }, 'Created team/q1'],
  ['createDirectory', 'Loomwell', { path: 'team/q1' }, 'Loomwell'],
  ['copyPath', 'copyPath', { path: 'a', destinationPath: 'b' }, 'Copied b'],
  ['deletePath', 'Loomwell', { path: 'a', destinationPath: 'b' }, 'Deleted a'],
  ['deletePath', 'Deleted the draft', { path: 'a' }, 'Deleted the draft'],
  ['constructor', 'constructor', {}, 'Using tool'],
])('tool %s saying "%s" reads for people', (tool, message, paths, expected) => {
  expect(userFacingActivityMessage(tool, message, paths)).toBe(expected)
})

// Covers exact names as well as fallbacks: an unfamiliar Google tool is still called "Google",
// whereas an unfamiliar Microsoft search gets the general wording.
test.each([
  ['searchGoogleDriveItems', 'Google Drive'],
  ['listGoogleThings', 'Google'],
  ['readMicrosoftCalendar', 'Microsoft'],
  ['searchMicrosoftThings', 'Using tool'],
  ['web_search', 'Searching the web'],
  ['movePath', 'Updating files'],
])('%s is called %s', (tool, name) => expect(humanizeToolName(tool)).toBe(name))

// The leading words are removed just when something remains, so a bare "searching" stays. With a
// colon after it, "for" belongs to what is looked for.
test.each([
  ['searching the live web for tides', 'tides'],
  ['Searched web tides', 'tides'],
  ['searching tides', 'tides'],
  ['searching for: tides', 'for: tides'],
  ['searching', 'searching'],
])('"%s" looks for "%s"', (message, label) => expect(searchActivityLabel(message)).toBe(label))

// The prefix that is cut depends on the kind. "edited" has nothing after it and stays whole, and
// "readme.md" must not lose its first four letters. For the two warnings, the message is a code,
// and the sentence follows from the tool and the action.
test.each<[Partial<LiveActivity>, string]>([
  [{ kind: 'file_change', message: 'Edited plan.md' }, 'plan.md'],
  [{ kind: 'file_change', message: 'edited' }, 'edited'],
  [{ kind: 'reading', message: 'readme.md' }, 'readme.md'],
  [{ kind: 'skill', message: 'Skill: pdf' }, 'pdf'],
  [{ kind: 'search', message: 'searching for', searchState: 'running' }, 'searching for'],
  [
    {
      kind: 'warning',
      message: 'local_receipt_reconciled',
      tool: 'localRunCommand',
      action: 'succeeded',
    },
    'Earlier uncertain local command later confirmed as successful. The Agent may not have seen this result.',
  ],
  [
    { kind: 'warning', message: 'local_receipt_reconciled', tool: 'localEdit', action: 'failed' },
    'Earlier uncertain local file action later confirmed as failed. The Agent may not have seen this result.',
  ],
])('%o is shown as "%s"', (activity, text) => {
  // The defaults come first so that a case can override them and leave out what does not matter to
  // it.
  expect(liveActivityText({ kind: 'activity', message: '', ...activity })).toBe(text)
})
