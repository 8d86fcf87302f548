/*
 * Feeds handwritten stored records to the readers that rebuild a finished message: its reads, file
 * changes, rows, notifications, schedule changes, restore offers and connection requests. The
 * cases concentrate on damaged, duplicate and older records, and on what takes the place of a
 * missing member. Most comparisons use toEqual, which treats a member set to undefined as absent,
 * so expected objects list just the filled ones.
 */
import { describe, expect, test } from 'vitest'
import { fileChangesFromActivities } from './fileChange'
import {
  fileReadCountFromActivities,
  fileReadCountFromToolSummaries,
  liveActivitiesFromActivities,
  readActivitiesFromActivities,
  readActivitiesFromToolSummaries,
} from './parseMessageActivities'
import {
  connectorConnectionRequestsFromActivities,
  documentVersionRestoreRequestsFromActivities,
  appendNew,
  notificationSentsFromActivities,
  scheduleChangesFromActivities,
} from './turnOutcomes'

/**
 * Named as the stored member is, so the cases can use it in shorthand. Its after_revision "r2"
 * turns up again as the operationId of a change that has no operation id.
 */
const comparison_ref = {
  node_id: '3f2504e0-4f89-41d3-9a0c-0305e82c3301',
  before_revision: null,
  after_revision: 'r2',
}

// Messages are stored as loose JSON, so a reader must not throw on a wrong shape.
test('every reader copes with whatever is stored in place of a list', () => {
  const readers = [
    readActivitiesFromActivities,
    fileReadCountFromActivities,
    readActivitiesFromToolSummaries,
    fileReadCountFromToolSummaries,
    fileChangesFromActivities,
    liveActivitiesFromActivities,
    notificationSentsFromActivities,
    scheduleChangesFromActivities,
    documentVersionRestoreRequestsFromActivities,
    connectorConnectionRequestsFromActivities,
  ]
  // The last value is a list without a single record in it. Each reader must answer undefined
  // here; an empty list or a count of 0 would fail.
  for (const stored of [undefined, null, {}, 'x', [], [null, 7, 'x', []]])
    expect(readers.map((read) => read(stored))).toEqual(readers.map(() => undefined))
})

// The first record uses the stream's key `activity` and is ignored. In the second, the text "2"
// becomes the number 2 and the filename comes from the end of the path.
test('reads are known by their type alone', () => {
  expect(readActivitiesFromActivities([{ activity: 'file_read' }])).toBeUndefined()
  expect(readActivitiesFromActivities([{ type: 'file_read', count: '2', path: 'a/b.md' }])).toEqual(
    [{ message: 'Read file.', count: 2, path: 'a/b.md', filename: 'b.md' }],
  )
})

test('reads of older messages are numbered by their place', () => {
  const read = { type: 'file_read' }
  // The empty record, the null and the other type yield no read but still take up places, so the
  // three reads are numbered 1, 3 and 6.
  const summaries = [read, {}, read, null, { type: 'other' }, { ...read, summary: 'Read b' }]
  expect(readActivitiesFromToolSummaries(summaries)).toEqual([
    { message: 'read file: 1', count: 1 },
    { message: 'read file: 3', count: 3 },
    { message: 'Read b', count: 6 },
  ])
  // This is how many reads there are, not the highest number among them, which is 6.
  expect(fileReadCountFromToolSummaries(summaries)).toBe(3)
  // None of these has a type, so the count falls back to the tool and the wording. "readable" and
  // "Reading a" lack the word "read" followed by a space, which leaves one.
  const byTool = ['Read a', 'readable', 'Reading a'].map((summary) => ({
    tool: 'readDocument',
    summary,
  }))
  expect(fileReadCountFromToolSummaries(byTool)).toBe(1)
})

test('changes of the workspace', () => {
  // Returns the single change made from one record, or undefined when the record is dropped.
  const change = (more: object) =>
    fileChangesFromActivities([{ type: 'file_change', ...more }])?.[0]
  // Neither a path nor a destination is given, so there is no file to speak of.
  expect(change({ action: 'moved' })).toBeUndefined()
  // The destination stands in for the missing path, and "renamed" is read as "changed".
  expect(change({ action: 'renamed', destination_path: 'a/b.md', comparison_ref })).toEqual({
    action: 'changed',
    path: 'a/b.md',
    filename: 'b.md',
    destinationPath: 'a/b.md',
    comparisonRef: comparison_ref,
    operationId: 'r2',
  })
  // The tool outweighs the content type: a created directory is a folder even when it is labelled
  // as text.
  expect(change({ path: 'a', tool: 'createDirectory', content_type: 'text/plain' })?.type).toBe(
    'folder',
  )
  expect(change({ path: 'a', content_type: ' text/plain ' })).toMatchObject({
    type: 'document',
    contentType: 'text/plain',
  })
  // One unexpected member discards the whole comparison reference, and the operationId drawn from
  // its revision goes with it.
  expect(
    change({ path: 'a', tool: 'movePath', comparison_ref: { ...comparison_ref, extra: 1 } }),
  ).toEqual({
    action: 'changed',
    path: 'a',
    filename: 'a',
  })
})

describe('the rows of a stored turn', () => {
  test('are worded and listed as they were live', () => {
    // Ten records give eight rows. The file change gets no row here, and "B" repeats the operation
    // of "A" without adding a row or replacing the wording. The listTree record has `activity` in
    // place of `type` and is still recognised.
    const rows = liveActivitiesFromActivities([
      { type: 'connector_connection_request', label: 'Slack' },
      { type: 'file_change', message: 'Edited a' },
      { activity: 'tool', tool: 'listTree', message: 'Loomwell', path: 'team' },
      {
        type: 'tool_call',
        tool: 'searchGoogleDriveItems',
        action: 'running',
        message: 'searchGoogleDriveItems',
      },
      { type: 'tool_call', message: 'A', operation_id: 'o1' },
      { type: 'tool_call', message: 'B', operation_id: 'o1' },
      {
        type: 'search',
        tool: 'web_search',
        state: 'succeeded',
        operation_id: 'ab'.repeat(32),
        message: 'tides',
      },
      { type: 'search', tool: 'web_search', message: 'moon' },
      { type: 'skill', message: 'Skill: pdf' },
      {
        type: 'tool_call',
        message: 'password=abc',
        command: 'curl -H "Authorization: Bearer abc"',
      },
    ])
    expect(rows?.map((row) => [row.kind, row.message])).toEqual([
      ['tool_call', 'Requested Slack connection'],
      ['tool_call', 'Searching team'],
      ['tool_call', 'searchGoogleDriveItems'],
      ['tool_call', 'A'],
      ['search', 'tides'],
      ['search', 'moon'],
      ['skill', 'Skill: pdf'],
      ['tool_call', 'password=[REDACTED]'],
    ])
    // The command is masked apart from the message, and the scheme "Bearer" stays readable.
    expect(rows?.at(-1)?.command).toBe('curl -H "Authorization: Bearer [REDACTED]"')
  })

  test('are the last twelve', () => {
    // The messages run from "0" to "19", so the rows must be "8" to "19" in that order.
    const stored = Array.from({ length: 20 }, (_, index) => ({ type: 'tool', message: `${index}` }))
    expect(liveActivitiesFromActivities(stored)?.map((row) => row.message)).toEqual(
      stored.slice(-12).map((activity) => activity.message),
    )
  })
})

// The first record with an id wins, so the body "b" of the second is lost, and a blank id is no
// notification. "High" is not taken as a priority and becomes "normal", while the 1 in `scheduled`
// counts as true.
test('a notification is recorded once', () => {
  const sent = { activity: 'notification_sent', notification_id: 'n1' }
  expect(
    notificationSentsFromActivities([
      { ...sent, priority: 'High', scheduled: 1 },
      { ...sent, body: 'b' },
      { ...sent, notification_id: ' ' },
    ]),
  ).toEqual([
    {
      notificationId: 'n1',
      recipientName: 'teammate',
      createdAt: '',
      scheduled: true,
      scheduledFor: null,
      body: '',
      priority: 'normal',
    },
  ])
})

test('a schedule shows its last change, in the place of its first', () => {
  const change = (schedule_id: string, more = {}) => ({
    type: 'schedule_change',
    schedule_id,
    ...more,
  })
  // The second change of s1 replaces the first entirely yet stays ahead of s2. Its blank timezone
  // becomes UTC, its status "paused" is read as "scheduled", and the action "paused" of s2 is read
  // as "updated".
  const changes = scheduleChangesFromActivities([
    change('s1', { action: 'created', status: 'active' }),
    change('s2', { action: 'paused', kind: 'recurring', recurrence: [1] }),
    change('s1', { action: 'cancelled', status: 'paused', timezone: ' ' }),
  ])
  expect(changes).toMatchObject([
    {
      scheduleId: 's1',
      action: 'cancelled',
      status: 'scheduled',
      timezone: 'UTC',
      kind: 'one_shot',
      recurrence: null,
    },
    { scheduleId: 's2', action: 'updated', kind: 'recurring', recurrence: [1] },
  ])
})

test('a restore is offered only when its id spells out what it restores', () => {
  // The request id joins document, sequence number and expected revision with colons: d1, 4 and
  // r9. The sequence number is stored as text here and must come out as a number.
  const request = {
    type: 'document_version_restore_request',
    request_id: 'd1:4:r9',
    document_id: 'd1',
    expected_revision: 'r9',
    path: 'team/plan.md',
    seq: '4',
  }
  const read = (more: object) =>
    documentVersionRestoreRequestsFromActivities([{ ...request, ...more }])
  expect(read({})).toMatchObject([
    { requestId: 'd1:4:r9', proposalRevision: 'r9', title: 'plan.md', seq: 4 },
  ])
  // A sequence of 5 and the revision r8 contradict the id. The ids for 0 and 2.5 do match, so
  // those two fail because the number is not a positive whole one. The last lacks a path.
  for (const broken of [
    { seq: 5 },
    { seq: 0, request_id: 'd1:0:r9' },
    { seq: 2.5, request_id: 'd1:2.5:r9' },
    { expected_revision: 'r8' },
    { path: '' },
  ])
    expect(read(broken)).toBeUndefined()
  expect(documentVersionRestoreRequestsFromActivities([request, request])).toHaveLength(1)
})

test('a connection is requested once', () => {
  const request = { type: 'connector_connection_request', request_id: 'c1', connector_key: 'slack' }
  // The first request is kept, so its label falls back to the connector key and the label of the
  // second is ignored.
  const requests = connectorConnectionRequestsFromActivities([
    request,
    { ...request, label: 'Slack' },
  ])
  expect(requests).toEqual([
    {
      requestId: 'c1',
      connectorKey: 'slack',
      label: 'slack',
      connectKind: '',
      reason: '',
      statusAtRequest: 'not_connected',
      settingsSection: 'apps',
    },
  ])
  const other = connectorConnectionRequestsFromActivities([
    request,
    { ...request, request_id: 'c2' },
  ])
  // Both lists hold c1; the key function lets appendNew recognise it and add c2 alone.
  const joined = appendNew(requests, other, ({ requestId }) => requestId)
  expect(joined?.map(({ requestId }) => requestId)).toEqual(['c1', 'c2'])
})
