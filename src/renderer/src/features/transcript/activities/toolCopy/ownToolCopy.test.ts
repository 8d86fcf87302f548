/*
 * Pins the wording of the application's own tools: connectors, calendar, sub-agents, file and
 * folder changes, notes and built-in tools. Cases build small activities and compare the exact
 * text, since label, prefix and icon are what a row consists of. Several cases depend on the
 * neighbouring activities, because a later call can change or replace what an earlier one says.
 * Undefined means that a function has no wording for the call.
 */
import { describe, expect, test } from 'vitest'
import type { LiveActivity } from '../liveActivity'
import { calendarActionActivityCopy, calendarActivityLabel } from './calendarToolCopy'
import { connectorToolCallActivityCopy } from './connectorToolCopy'
import { changeTitle, fileChangeLabel, folderCreationLabel } from './fileChangeCopy'
import {
  builtinToolCallActivityCopy,
  conversationNoteToolCallActivityCopy,
  isGenericActivityTarget,
  searchLikeToolCallText,
} from './ownToolCopy'
import { subagentToolCallActivityCopy, subagentToolCallHeaderLabel } from './subagentToolCopy'
import { toolboxToolCallActivityCopy } from './toolboxToolCopy'

const call = (tool: string, more: Partial<LiveActivity> = {}): LiveActivity => ({
  kind: 'tool_call',
  message: '',
  tool,
  ...more,
})

// These names exist on `Object.prototype`, so a lookup in a plain object would return an inherited
// member instead of nothing.
test('a tool may be called like a member that every object has', () => {
  for (const tool of ['constructor', 'toString', '__proto__'])
    expect([
      builtinToolCallActivityCopy(call(tool)),
      subagentToolCallActivityCopy(call(tool)),
      conversationNoteToolCallActivityCopy(call(tool)),
    ]).toEqual([undefined, undefined, undefined])
})

describe('connectors', () => {
  const list = call('listConnectors')
  const unnamed = call('requestConnection', { operationId: 'o1' })
  const named = (connectorOperationId: string) =>
    call('requestConnection', { connectorLabel: 'Slack', connectorOperationId })
  // The copy may also be a bare string such as `superseded`, which is passed on as it is.
  const labelOf = (activity: LiveActivity, activities: LiveActivity[]) => {
    const copy = connectorToolCallActivityCopy(activity, activities)
    return typeof copy === 'object' ? copy.label : copy
  }

  test('were checked once something else follows', () => {
    expect(labelOf(list, [list])).toBe('Checking connectors')
    expect(labelOf(list, [list, unnamed])).toBe('Checked connectors')
    // A call that isn't in the list has nothing after it, so it still reads as running.
    expect(labelOf(list, [unnamed])).toBe('Checking connectors')
  })

  test('are requested by one row, that of the request which names the application', () => {
    expect(labelOf(named('o1'), [])).toBe('Requested Slack connection')
    expect(labelOf(unnamed, [unnamed, named('o1')])).toBe('superseded')
    // The ids must agree: a named request for `o2` doesn't replace the one for `o1`.
    expect(labelOf(unnamed, [unnamed, named('o2')])).toBe('Requesting connection')
    // The named request has to come later; an earlier one replaces nothing.
    expect(labelOf(unnamed, [named('o1'), unnamed])).toBe('Requesting connection')
    const anonymous = call('requestConnection')
    // Without an operation id of its own, a request gives way to a later named one of a different
    // operation.
    expect(labelOf(anonymous, [anonymous, named('o2')])).toBe('superseded')
  })
})

// A range counts its first day, so 7 days from 3 March end on the 9th, and 5 days from 30 March on
// 3 April. Unusable parts leave what can still be said: 30 February leaves the length, 1e300 days
// leave the start, and month 13 gives the current month. A difference whose end precedes its start
// is not reordered.
test.each([
  [{ kind: 'month', year: 2026, month: 3 }, 'March 2026'],
  [{ kind: 'month', year: 2026, month: 13 }, 'Current month'],
  [{ kind: 'month' }, 'Current month'],
  [{ kind: 'range', start: '2026-03-03', days: 7 }, '3–9 Mar 2026'],
  [{ kind: 'range', start: '2026-03-03', days: 1 }, '3 Mar 2026'],
  [{ kind: 'range', start: '2026-03-30', days: 5 }, '30 Mar 2026–3 Apr 2026'],
  [{ kind: 'range', start: '2026-02-30', days: 5 }, 'Next 5 days'],
  [{ kind: 'range', start: '2026-03-03', days: 1e300 }, '3 Mar 2026'],
  [{ kind: 'offset', base: '2026-03-03', offset_days: -1 }, '1 day before 3 Mar 2026'],
  [{ kind: 'offset', base: '2026-03-03', offset_days: 14 }, '14 days after 3 Mar 2026'],
  [{ kind: 'offset', base: '2026-03-03', offset_days: 0 }, '3 Mar 2026'],
  [{ kind: 'offset', base: '2026-03-03' }, 'Dates'],
  [{ kind: 'difference', start: '2026-12-30', end: '2027-01-02' }, '30 Dec 2026–2 Jan 2027'],
  [{ kind: 'difference', start: '2026-03-09', end: '2026-03-03' }, '9–3 Mar 2026'],
  [{ kind: 'difference', start: '2026-03-09', end: 'soon' }, '9 Mar 2026'],
  [{ kind: 'difference', start: '0026-03-09', end: 'soon' }, 'Dates'],
  [{ kind: 'week' }, 'Dates'],
  [undefined, 'Dates'],
])('the dates %o read "%s"', (target, label) => {
  expect(calendarActivityLabel(target)).toBe(label)
})

test('an invitation names its calendar', () => {
  const answer = (calendarProvider?: LiveActivity['calendarProvider']) =>
    calendarActionActivityCopy(call('respondToCalendarEvent', { calendarProvider }))?.label
  expect([answer('google'), answer('microsoft'), answer()]).toEqual([
    'Google Calendar invitation',
    'Microsoft Calendar invitation',
    'Calendar invitation',
  ])
})

test('sub-agent calls are summed up, each tool once', () => {
  const tools = [
    'launch_subagent',
    'wait_for_subagent',
    'readDocument',
    'wait_for_all_subagents',
    'get_subagent',
    'wait_for_subagent',
  ].map((tool) => call(tool))
  // Repeats are dropped by tool, not by label: the second `wait_for_subagent` disappears, while
  // `wait_for_all_subagents` adds a `Waiting` of its own. The document call in between is skipped.
  expect(subagentToolCallHeaderLabel(tools)).toBe(
    'Agents · Requesting launch, Waiting, Waiting, Checking',
  )
  // With a call of another kind at the end, there is no summary at all.
  expect(subagentToolCallHeaderLabel([...tools, call('readDocument')])).toBeUndefined()
})

// A verb at the start of the message outranks the action, so `Moved a to b` beats `created`. It
// needs a target after it: `Deleted` alone falls back to `Write`.
test.each([
  [{ action: 'created', message: 'Moved a to b' }, 'Moved'],
  [{ message: 'Wrote a' }, 'Wrote'],
  [{ action: 'edited', message: 'a' }, 'Edited'],
  [{ message: 'Editing a' }, 'Write'],
  [{ message: 'Deleted' }, 'Write'],
])('the file change %o is called "%s"', (activity, label) => {
  expect(fileChangeLabel({ kind: 'file_change', ...activity })).toBe(label)
})

// The name is the last part of the path, split at either kind of slash, with a closing slash
// ignored. Without the action `created`, even a message that begins with `Created` reads as still
// running.
test.each([
  [{ action: 'created', path: '/Projects/Q1/' }, 'Folder created "Q1"'],
  [{ message: 'createDirectory' }, 'Creating folder'],
  [{ message: 'Created team\\plans' }, 'Creating folder "plans"'],
  [{ message: 'native_mcp_outcome', action: 'created' }, 'Working'],
])('the new folder %o reads %s', (activity, label) => {
  expect(folderCreationLabel(call('createDirectory', activity))).toBe(label)
})

// Only the last extension is cut, hence `Archive.tar`. Nothing precedes the dot of `.env`, so that
// path is shown whole.
test.each([
  ['reports/q1-sales_summary.md', undefined, 'Q1 Sales Summary'],
  ['archive.tar.gz', undefined, 'Archive.tar'],
  ['notes/.env', undefined, 'notes/.env'],
  ['a.md', ' The plan ', 'The plan'],
])('%s titled %s is shown as "%s"', (filename, title, shown) => {
  expect(changeTitle(filename, title)).toBe(shown)
})

test('tools of the runtime', () => {
  const classify = (message: string) =>
    builtinToolCallActivityCopy(call('getClassification', { message }))
  expect(classify('Checking classification of Budget')?.label).toBe(
    'Checking classification of Budget',
  )
  // The slash makes the target a path, and the built-in tables have no other row for
  // `getClassification`.
  expect(classify('Checking classification of team/Budget')).toBeUndefined()
  expect(builtinToolCallActivityCopy(call(' time_now '))?.label).toBe('Check Time')
  expect(
    toolboxToolCallActivityCopy(
      call('open_tool_group', { message: 'google_sheets', action: 'completed' }),
    ),
  ).toEqual({
    iconKey: 'googleSheets',
    label: 'Loaded Google Sheets',
    emphasis: true,
  })
  expect(
    conversationNoteToolCallActivityCopy(
      call('clearConversationNote', { action: 'already_empty' }),
    ),
  ).toEqual({
    iconKey: 'read',
    prefix: 'Already empty',
    label: 'Continuity Note',
  })
  expect(
    conversationNoteToolCallActivityCopy(call('readConversationNote', { action: 'running' })),
  ).toBeUndefined()
})

test('what a search-like call looks for', () => {
  expect(searchLikeToolCallText(call('listTree', { message: 'Searching team' }))).toBe('team')
  // A verb with no target yields undefined and not an empty text.
  expect(searchLikeToolCallText(call('listTree', { message: 'searching for ' }))).toBeUndefined()
  expect(
    searchLikeToolCallText(call('readDocument', { message: 'Searching team' })),
  ).toBeUndefined()
  expect([' A  file', 'document', 'the file'].map(isGenericActivityTarget)).toEqual([
    true,
    true,
    false,
  ])
})
