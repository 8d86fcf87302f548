/*
 * Checks the row and the progress line of operations on the user's computer together, since both
 * come from the same wording but differ in detail. The table runs tools against states, including
 * late receipts; a separate test covers the command text and an activity without a state.
 */
import { expect, test } from 'vitest'
import type { LiveActivity } from '../liveActivity'
import { localOperationActivityRow, localOperationProgressLabel } from './localOperationCopy'

const late = ' (Agent may not have seen this result)'

// The columns are the tool, its state, further fields of the activity, then the expected prefix,
// label and progress line.
test.each<
  [
    string,
    LiveActivity['localOperationState'],
    Partial<LiveActivity>,
    string | undefined,
    string,
    string,
  ]
>([
  [
    'localWrite',
    'succeeded',
    { path: 'C:\\Users\\me\\notes\\plan.md' },
    'Created',
    'plan.md',
    'Created plan.md',
  ],
  [
    'localCopyToSpace',
    'running',
    { filename: 'a.csv', destinationPath: 'Reports/Q1' },
    'Copying to Loomwell',
    'a.csv → Reports/Q1',
    'Copying to Loomwell',
  ],
  [
    'localCopyToLocal',
    'succeeded',
    { filename: 'a.csv', destinationPath: '/home/a.csv' },
    'Downloaded to computer',
    '/home/a.csv',
    'Downloaded to computer /home/a.csv',
  ],
  ['localRead', 'failed', {}, 'Failed', 'file', 'Failed file'],
  ['localEdit', 'uncertain', { filename: 'a' }, 'Outcome uncertain', 'a', 'Outcome uncertain'],
  [
    'localRunCommand',
    'uncertain',
    {},
    undefined,
    'Command Outcome Uncertain',
    'Command outcome uncertain',
  ],
  ['localRunCommand', 'expired', {}, 'Approval expired', 'Command', 'Approval expired'],
  ['localRunCommand', 'not_run', {}, undefined, 'Command Not Run', 'Command Not Run'],
  [
    'localWrite',
    'succeeded',
    { filename: 'notes.md', lateReceipt: true },
    'Confirmed later',
    `Created notes.md${late}`,
    'Created notes.md',
  ],
  [
    'localRunCommand',
    'succeeded',
    { lateReceipt: true },
    'Confirmed later',
    `Ran Command${late}`,
    'Ran Command',
  ],
])('%s that is %s with %o', (tool, localOperationState, more, prefix, label, progress) => {
  // The further fields are spread last, so a case can override the defaults.
  const activity: LiveActivity = {
    kind: 'tool_call',
    message: '',
    tool,
    localOperationState,
    ...more,
  }
  // Lists just the emphasised command states that occur in the table. A new case for a running or
  // failed command has to be added here too.
  const isBold =
    tool === 'localRunCommand' && ['succeeded', 'not_run'].includes(String(localOperationState))
  // `toEqual` ignores members that are undefined, so the row's absent `command` does not count as
  // a difference.
  expect(localOperationActivityRow(activity)).toEqual({
    iconKey: 'computer',
    prefix,
    label,
    emphasis: isBold || undefined,
  })
  // The progress line stays the same for a late receipt; only the row says "Confirmed later".
  expect(localOperationProgressLabel(activity)).toBe(progress)
})

test('a command is shown below its row, even when it is empty', () => {
  const activity: LiveActivity = {
    kind: 'tool_call',
    message: '',
    tool: 'localRunCommand',
    command: '',
  }
  // An empty command must come through as an empty string, not be dropped as missing.
  expect(localOperationActivityRow({ ...activity, localOperationState: 'running' }).command).toBe(
    '',
  )
  // Without a state there is no operation to report on, though the row would still be worded.
  expect(localOperationProgressLabel(activity)).toBeUndefined()
})
