/*
 * Tables of stored and streamed payloads are run through the activity normalisers, and each result
 * is checked against the fields that matter for its case. A case that expects `undefined` says
 * that the payload gives no row at all. One test feeds finished rows back into
 * `normalizeActivity`, because a row may pass through it more than once and must not change on the
 * way. The last tests cover file changes and calendar targets, above all their limits and what
 * happens to incomplete input.
 */
import { describe, expect, test } from 'vitest'
import type { JsonRecord } from '@shared/json/records'
import type { ActivityPayload } from './activityPayload'
import { normalizeCalendarTarget } from './calendarTarget'
import type { LiveActivity } from './liveActivity'
import { liveActivityFromStream } from './parseStreamedActivity'
import {
  normalizeActivity,
  normalizeCanonicalActivity,
  normalizeFileChanges,
} from './parseWorkActivity'

/**
 * 64 characters long, so it stays whole under the 128 that `operationIdOf` lets through.
 */
const OPERATION = 'ab'.repeat(32)

describe('the payload of stored work', () => {
  // The spellings `file-read` and `Search` are deliberate: types are looked up by `wordKey`, so
  // hyphens and capitals must not matter. A file read without a message gives nothing even though
  // it has a filename, while a notification or a calendar change is worded from its other fields
  // and needs no message.
  test.each<[JsonRecord, Partial<LiveActivity> | undefined]>([
    [
      { type: 'file-read', message: 'm', filename: 'a.md' },
      { kind: 'reading', message: 'Read a.md' },
    ],
    [{ type: 'file-read', filename: 'a.md' }, undefined],
    [
      { type: 'file_read', message: 'The plan' },
      { kind: 'reading', message: 'The plan' },
    ],
    [{ type: 'notification_sent', recipient_name: 'Ada' }, { message: 'Notification sent to Ada' }],
    [
      { type: 'tool_call', tool: 'deletePath', message: 'Loomwell', path: 'team/a.md' },
      { message: 'Deleted team/a.md' },
    ],
    [
      {
        type: 'tool_call',
        tool: 'view_month',
        message: 'view_month',
        calendar_target: { kind: 'month', year: 2027, month: 1 },
      },
      { calendarTarget: { kind: 'month', year: 2027, month: 1 } },
    ],
    [
      { type: 'tool', message: 'Call', mcp_server: 'GitHub' },
      { kind: 'tool_call', mcpServer: undefined },
    ],
    [
      { type: 'tool', message: 'MCP', mcp_server: 'GitHub', mcpTool: 'x' },
      { mcpServer: 'GitHub', mcpTool: 'x' },
    ],
    [
      {
        type: 'Search',
        tool: 'web_search',
        state: 'running',
        operation_id: OPERATION,
        message: 'tides',
      },
      { kind: 'search', searchState: 'running' },
    ],
    [
      { type: 'tool_call', tool: 'localEdit', state: 'denied', message: 'm' },
      { message: 'Not approved', localOperationState: 'denied' },
    ],
    [
      { type: 'tool_call', tool: 'localRead', path: 'C:\\a\\b.txt', message: 'm' },
      { message: 'b.txt' },
    ],
    [{ type: 'tool_call', tool: 'createDirectory', path: 'a', message: 'm' }, { path: 'a' }],
    [{ type: 'tool_call', tool: 'other', path: 'a', message: 'm' }, { path: undefined }],
    [
      { type: 'tool_call', message: 'm', command: 'API_KEY=k1 run' },
      { command: 'API_KEY=[REDACTED] run' },
    ],
    [{ type: 'reasoning', message: 'm' }, undefined],
    [
      {
        type: 'tool_call',
        calendar_change: {
          event_id: '1',
          operation_id: '2',
          provider: 'google',
          action: 'created',
          title: 'T',
        },
      },
      { action: 'confirmed', message: 'Calendar event created: T' },
    ],
  ])('%o', (payload, expected) => {
    const activity = normalizeCanonicalActivity(payload)
    if (!expected) return expect(activity).toBeUndefined()
    // Laying the expected fields over the activity must leave it equal to itself, so a case lists
    // only the fields it cares about. `toEqual` treats an undefined field like an absent one,
    // which is how `{ path: undefined }` asserts that no path was kept.
    expect({ ...activity, ...expected }).toEqual(activity)
  })
})

describe('an activity in any other shape', () => {
  // The kind `activity` says nothing by itself: with `Writing` beside it the row is a file change,
  // with `system` or nothing beside it there is no row. The offset `'-3'` arrives as text in camel
  // case and must leave as the number -3 under `offset_days`.
  test.each<[unknown, Partial<LiveActivity> | undefined]>([
    [{ kind: 'thinking', message: 'm' }, undefined],
    [{ type: 'raw-reasoning', message: 'm' }, undefined],
    [{ kind: 'activity', type: 'system', message: 'm' }, undefined],
    [{ kind: 'activity', message: 'm' }, undefined],
    [{ kind: 'web_search', message: 'm' }, { kind: 'search' }],
    [
      { kind: 'activity', activity: 'Writing', label: 'm' },
      { kind: 'file_change', message: 'm' },
    ],
    [
      {
        kind: 'tool_call',
        summary: 'm',
        calendarTarget: { kind: 'offset', base: '2026-03-03', offsetDays: '-3' },
      },
      { calendarTarget: { kind: 'offset', base: '2026-03-03', offset_days: -3 } },
    ],
    ['tool_call', undefined],
  ])('%o', (value, expected) => {
    const activity = normalizeActivity(value)
    if (!expected) return expect(activity).toBeUndefined()
    expect({ ...activity, ...expected }).toEqual(activity)
  })

  test('a row reads the same when it is normalised again', () => {
    const change = { event_id: '1', operation_id: '2', provider: 'google', action: 'created' }
    // These cover the separate ways through `normalizeCanonicalActivity`: search, local operation,
    // local read, file read, document tool and calendar change. Each builds its row differently,
    // so each could lose a field on the second pass.
    const stored = [
      {
        type: 'search',
        tool: 'web_search',
        state: 'failed',
        operation_id: OPERATION,
        message: 'x',
      },
      {
        type: 'tool',
        tool: 'localEdit',
        state: 'succeeded',
        filename: 'a.md',
        message: 'x',
        late_receipt: true,
        call_id: 'c1',
      },
      { type: 'tool', tool: 'localRead', path: 'C:\\a\\b.txt', message: 'x' },
      { type: 'file_read', filename: 'a.md', message: 'x', operation_id: 'o1' },
      {
        type: 'tool',
        tool: 'editGoogleDoc',
        action: 'completed',
        google_doc_id: 'd1',
        message: 'x',
      },
      { type: 'tool', tool: 'createEvent', calendar_change: change },
    ]
    // The connector request is here for its connector fields, which `keptFields` has to carry
    // over; the running `editDocument` is here for its path.
    const streamed: ActivityPayload[] = [
      { activity: 'connector_connection_request', label: 'Slack', operation_id: 'o1' },
      {
        activity: 'tool_call',
        tool: 'respondToCalendarEvent',
        message: 'x',
        calendar_provider: 'google',
      },
      {
        activity: 'tool_call',
        tool: 'view_month',
        message: 'x',
        calendar_target: { kind: 'month', year: 2026, month: 3 },
      },
      {
        activity: 'tool_call',
        tool: 'editDocument',
        action: 'running',
        message: 'editDocument',
        operation_id: OPERATION,
        path: 'team/plan.md',
      },
    ]
    const rows = [
      ...stored.map((payload) => normalizeCanonicalActivity(payload)),
      ...streamed.map((payload) => liveActivityFromStream(payload)),
    ]
    // Needed before the comparison below: `normalizeActivity(undefined)` is itself `undefined`, so
    // a payload that gave no row would pass there unnoticed.
    expect(rows).not.toContain(undefined)
    expect(rows.map((row) => normalizeActivity(row))).toEqual(rows)
  })
})

test('file changes of a work history', () => {
  // One change has no path and the other is no record, so both are dropped, and an empty result is
  // `undefined` rather than an empty list.
  expect(normalizeFileChanges([{ action: 'created' }, null])).toBeUndefined()
  expect(normalizeFileChanges({})).toBeUndefined()
  // The first change has only a destination, which becomes its path too, and its type
  // `file_change` names no entity, so `document` is derived instead. In the second, the path is
  // cut from 2000 to 1000 characters and the filename, taken from that path, keeps all 1000: the
  // limit of 500 applies only to a filename the change states itself.
  expect(
    normalizeFileChanges([
      {
        type: 'file_change',
        action: 'renamed',
        destinationPath: 'a/b.md',
        contentType: 'text/plain',
      },
      { type: 'file_change', kind: 'folder', path: 'x'.repeat(2000), display_title: ' T ' },
    ]),
  ).toEqual([
    {
      action: 'changed',
      path: 'a/b.md',
      filename: 'b.md',
      destinationPath: 'a/b.md',
      type: 'document',
      contentType: 'text/plain',
    },
    {
      action: 'changed',
      path: 'x'.repeat(1000),
      filename: 'x'.repeat(1000),
      displayTitle: 'T',
      type: 'folder',
    },
  ])
})

// Pins the edges: month 13 and an offset of 367 are refused, whereas a range of 366 days and an
// offset of 0 are kept, so a check for truthiness would break the latter. A range needs an end or
// a number of days; the unreadable end `soon` is dropped because 366 days still describe the
// range. Kinds are matched exactly, so `Month` is refused.
test.each([
  [
    { kind: 'month', year: '2026', month: 3 },
    { kind: 'month', year: 2026, month: 3 },
  ],
  [{ kind: 'month', year: 2026, month: 13 }, undefined],
  [{ kind: 'offset', base: '2026-03-03', offset_days: 367 }, undefined],
  [
    { kind: 'offset', base: '2026-03-03', offset_days: 0 },
    { kind: 'offset', base: '2026-03-03', offset_days: 0 },
  ],
  [{ kind: 'range', start: '2026-03-03' }, undefined],
  [
    { kind: 'range', start: '2026-03-03', end: 'soon', days: 366 },
    { kind: 'range', start: '2026-03-03', days: 366 },
  ],
  [{ kind: 'difference', start: '2026-03-03' }, undefined],
  [{ kind: 'Month', year: 2026, month: 3 }, undefined],
  [null, undefined],
])('the calendar target %o', (value, target) => {
  expect(normalizeCalendarTarget(value)).toEqual(target)
})
