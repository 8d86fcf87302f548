/*
 * Checks how outcome markers are told apart from ordinary activities and worded as rows. The
 * builders make activities with a valid operation id, and the cases vary tool, action and id. A
 * settled call must get its row, a marker with unusable details must get none and count as
 * rejected, and a file or folder that merely bears a marker's name must not count as a marker.
 */
import { expect, test } from 'vitest'
import type { LiveActivity } from '../liveActivity'
import { mcpToolCallHeaderLabel } from './mcpToolCopy'
import {
  isNativeOutcomeMarker,
  isRejectedNativeOutcome,
  nativeTerminalOutcomeRow,
} from './nativeOutcomes'

/**
 * 64 hex digits in lower case; the same id in capitals or cut to 63 digits is refused below.
 */
const OPERATION = '0f'.repeat(32)
/**
 * Fits the shape that a row requires: `mcp_`, 32 hex digits, up to 12 word characters (`github`)
 * and 8 hex digits.
 */
const MCP_TOOL = `mcp_${'a1'.repeat(16)}_github_0a1b2c3d`

const marker = (message: string, more: Partial<LiveActivity>): LiveActivity => ({
  kind: 'tool_call',
  message,
  operationId: OPERATION,
  ...more,
})
const stock = (tool: string, action: string, operationId = OPERATION) =>
  marker('native_stock_outcome', { tool, action, operationId })
const mcp = (action: string, more: Partial<LiveActivity> = {}) =>
  marker('native_mcp_outcome', { tool: MCP_TOOL, action, ...more })
const github = { mcpServer: 'GitHub', mcpTool: 'create_issue' }

test.each([
  [stock('sendNotification', 'confirmed_effect'), { iconKey: 'bell', label: 'Notification sent' }],
  [stock('deleteSchedule', 'succeeded_no_effect'), { iconKey: 'write', label: 'No change made' }],
  [
    stock('updateNotification', 'failed_no_effect'),
    { iconKey: 'bell', label: 'Action failed; no change made' },
  ],
  [mcp('completed', github), { iconKey: 'zap', prefix: 'GitHub', label: 'Create issue' }],
  [
    mcp('error', github),
    { iconKey: 'zap', prefix: 'GitHub', label: 'Create issue returned an error' },
  ],
  [mcp('completed'), { iconKey: 'zap', label: 'Integration call completed' }],
  [mcp('error'), { iconKey: 'zap', label: 'Integration call returned an error' }],
])('the settled call %# is told', (activity, row) => {
  expect(nativeTerminalOutcomeRow(activity)).toEqual(row)
  expect(isRejectedNativeOutcome(activity)).toBe(false)
  // The header stays neutral even though the row tells the result.
  expect(mcpToolCallHeaderLabel(activity)).toBe('Working')
})

test.each([
  [
    'an operation id in capitals',
    stock('sendNotification', 'confirmed_effect', OPERATION.toUpperCase()),
  ],
  [
    'an operation id of 63 digits',
    stock('sendNotification', 'confirmed_effect', OPERATION.slice(1)),
  ],
  ['an action that still runs', stock('sendNotification', 'running')],
  ['a tool that every object has', stock('constructor', 'confirmed_effect')],
  ['a tool of no server', mcp('completed', { tool: 'mcp_github' })],
])('%s has no row, and its marker is hidden', (_case, activity) => {
  expect(nativeTerminalOutcomeRow(activity)).toBeUndefined()
  expect(isRejectedNativeOutcome(activity)).toBe(true)
})

test('a file or folder may be named like a marker', () => {
  const name = 'native_stock_outcome'
  const folder = { tool: 'createDirectory', action: 'created', path: name, filename: name }
  expect(isNativeOutcomeMarker(marker(name, folder))).toBe(false)
  // `1` is no operation id, so the exception for real folders doesn't apply and the name counts as
  // a marker again.
  expect(isNativeOutcomeMarker(marker(name, { ...folder, operationId: '1' }))).toBe(true)
  expect(
    isNativeOutcomeMarker(marker(name, { kind: 'reading', filename: name, path: `a/${name}` })),
  ).toBe(false)
  const change = { kind: 'file_change', tool: 'movePath' } as const
  expect(isNativeOutcomeMarker(marker(name, { ...change, action: 'moved' }))).toBe(false)
  // The exception wants the one action known for the tool: `movePath` reports `moved`, so `edited`
  // doesn't pass as a real file change.
  expect(isNativeOutcomeMarker(marker(name, { ...change, action: 'edited' }))).toBe(true)
})
