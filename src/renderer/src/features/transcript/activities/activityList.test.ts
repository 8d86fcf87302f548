/*
 * Feeds reports one after another into `appendLiveActivity` and compares the messages of the
 * resulting rows. The helpers build one kind of report each, with fixed ids, so that two calls of
 * the same helper speak of the same operation. Local operations and phased calls move to the end
 * when updated, while searches and calendar changes keep their place. Where nothing changes, the
 * tests ask for the same list by identity, not just for equal rows.
 */
import { expect, test } from 'vitest'
import { appendLiveActivity } from './activityList'
import type { LiveActivity } from './liveActivity'
import { appendReadActivity } from './readActivities'

type Rows = readonly LiveActivity[]

const call = (message: string, more: Partial<LiveActivity> = {}): LiveActivity => ({
  kind: 'tool_call',
  message,
  ...more,
})
/**
 * Starts from `undefined`, as a turn without rows does. If nothing was ever added the result is
 * still `undefined`, hence the empty list.
 */
const listOf = (...activities: LiveActivity[]): Rows =>
  activities.reduce<Rows | undefined>(appendLiveActivity, undefined) ?? []
const messages = (rows: Rows) => rows.map((row) => row.message)

/**
 * The message is the state itself, so the expected messages show which report won.
 */
const local = (localOperationState: LiveActivity['localOperationState'], more = {}) =>
  call(String(localOperationState), { localOperationState, localCallId: 'c1', ...more })
const search = (searchState: LiveActivity['searchState'], operationId = 'o1') =>
  call(String(searchState), { kind: 'search', tool: 'web_search', searchState, operationId })
const mail = (action: string, localCallId = 'c1') =>
  call(action, { tool: 'readGoogleMailMessage', action, localCallId })
const event = (message: string): LiveActivity =>
  call(message, {
    operationId: 'e1',
    calendarChange: { event_id: '1', operation_id: 'e1', provider: 'google', action: 'created' },
  })
/**
 * Without an id two notifications cannot be told to be the same, so both are kept.
 */
const sent = (notificationId?: string): LiveActivity => ({
  kind: 'notification_sent',
  message: 'Notification sent to Ada',
  notificationId,
})

// Each case gives the rule, the reports in the order they arrive, and the messages left in the
// list.
test.each<[string, LiveActivity[], string[]]>([
  [
    'a local operation moves to the end with its newest state',
    [local('queued'), call('a'), local('running')],
    ['a', 'running'],
  ],
  ['an overtaken report changes nothing', [local('running'), local('queued')], ['running']],
  ['a finished operation stays finished', [local('failed'), local('uncertain')], ['failed']],
  [
    'a search is updated in its place',
    [search('running'), call('a'), search('succeeded')],
    ['succeeded', 'a'],
  ],
  ['a search that ended stays so', [search('failed'), search('running')], ['failed']],
  [
    'a phased call shows its outcome',
    [mail('running'), call('a'), mail('completed')],
    ['a', 'completed'],
  ],
  [
    'a phased call that ended stays so',
    [mail('completed'), mail('running'), mail('unconfirmed')],
    ['completed'],
  ],
  [
    'a calendar change is replaced in its place',
    [event('first'), call('a'), event('second')],
    ['second', 'a'],
  ],
  [
    'an operation is listed once',
    [call('a', { operationId: 'o' }), call('b', { operationId: 'o' })],
    ['a'],
  ],
  ['a repeated row is listed once', [call('a'), call(' a ')], ['a']],
  ['a row may come back later', [call('a'), call('b'), call('a')], ['a', 'b', 'a']],
  ['a blank row is no row', [call(' ')], []],
])('%s', (_rule, activities, expected) => {
  expect(messages(listOf(...activities))).toEqual(expected)
})

test('a late receipt outlasts a plain report of the same state', () => {
  const rows = listOf(local('succeeded', { lateReceipt: true }))
  expect(appendLiveActivity(rows, local('succeeded'))).toBe(rows)
})

test('notifications and calendar changes stay; of all else the last twelve rows do', () => {
  const calls = Array.from({ length: 15 }, (_, index) => call(`call ${index}`))
  // Of the 15 calls the first three fall out, leaving `call 3` to `call 14`. The first two rows
  // are older but lasting, and do not count towards the twelve. The second `n1` is dropped as a
  // repeat, while the two without an id are both added.
  const rows = listOf(sent('n1'), event('Event'), ...calls, sent('n1'), sent(), sent())
  expect(messages(rows)).toEqual([
    'Notification sent to Ada',
    'Event',
    ...messages(calls.slice(3)),
    'Notification sent to Ada',
    'Notification sent to Ada',
  ])
})

test('the very same list comes back when nothing was added', () => {
  const rows = listOf(
    call('a', { operationId: 'o' }),
    sent('n1'),
    search('succeeded'),
    mail('completed'),
    call('b'),
  )
  // Each of these takes another way out: no activity, a blank message, a known operation, a known
  // notification, a search and a phased call that have ended, and a repeat of the last row. `b`
  // has to be last in `rows`, since a plain row is compared with the last one only.
  const repeats = [
    undefined,
    call(' '),
    call('x', { operationId: 'o' }),
    sent('n1'),
    search('running'),
    mail('running'),
    call('b'),
  ]
  for (const repeat of repeats) expect(appendLiveActivity(rows, repeat)).toBe(rows)
})

test('a read takes the place of the same read, unless it names its operation', () => {
  const first = { message: 'a', path: 'a.md' }
  const reads = appendReadActivity(appendReadActivity(undefined, first), { message: 'b', count: 2 })
  expect(appendReadActivity(reads, { message: 'again', path: 'a.md' })).toEqual([
    { message: 'again', path: 'a.md' },
    { message: 'b', count: 2 },
  ])
  // The path is the same as that of the first read, but the operation id makes it a row of its
  // own. A second report with that id then changes nothing, even with another message.
  const named = appendReadActivity(reads, { message: 'c', path: 'a.md', operationId: 'o' })
  expect(named).toHaveLength(3)
  expect(appendReadActivity(named, { message: 'd', operationId: 'o' })).toBe(named)
})
