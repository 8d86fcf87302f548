/*
 * Checks how workflow calls are worded and when a later activity makes a running one superfluous.
 * The tables feed activities built by one helper through the exported functions and compare
 * headings, targets and verdicts.
 */
import { expect, test } from 'vitest'
import type { LiveActivity } from '../liveActivity'
import {
  supersededWorkflowActivity,
  workflowToolCallActivityCopy,
  workflowToolProgressLabel,
} from './workflowToolCopy'

/**
 * Without a message there is no target, so the whole wording lands in the label.
 */
const call = (tool: string, action?: string, message = ''): LiveActivity => ({
  kind: 'tool_call',
  message,
  tool,
  action,
})

test.each([
  [call('editWorkflow', 'running', 'Invoice approval'), 'Editing Workflow', 'Invoice approval'],
  [call('editWorkflow', 'running', 'Using tools'), undefined, 'Editing Workflow'],
  [call('editWorkflow', 'unchanged', 'editWorkflow'), undefined, 'Left unchanged Workflow'],
  [call('readWorkflow', 'read_version'), undefined, 'Read Workflow Version'],
  [call('deleteWorkflow', 'failed', 'A'), 'Could not delete Workflow', 'A'],
  [call('createWorkflow', 'created', 'A'), 'Created Workflow Draft', 'A'],
  [call('listWorkflows'), undefined, 'Finding Workflows'],
])('workflow call %# reads "%s" "%s"', (activity, prefix, label) => {
  // Only the keys given here are compared, so the icon plays no part.
  expect(workflowToolCallActivityCopy(activity)).toMatchObject(
    prefix ? { prefix, label } : { label },
  )
  // The tool name alone is not enough: the same activity under another kind gets no wording.
  expect(workflowToolCallActivityCopy({ ...activity, kind: 'search' })).toBeUndefined()
})

test('the progress line words a call as running', () => {
  expect(workflowToolProgressLabel(call('editWorkflow', 'failed', 'A'))).toBe('Editing Workflow')
})

test.each([
  ['A', 'running', [call('editWorkflow', 'edited', ' A ')], true],
  ['A', 'running', [call('editWorkflow', 'edited', 'B')], false],
  ['A', 'running', [call('editWorkflow', 'running', 'A')], false],
  ['A', 'running', [call('readWorkflow', 'edited', 'A')], false],
  ['loomwell', 'running', [call('editWorkflow', 'edited', 'B')], true],
  ['A', undefined, [call('editWorkflow', 'edited', 'A')], false],
  ['A', 'failed', [call('editWorkflow', 'edited', 'A')], false],
])('"%s" (%s) before %o is superseded: %s', (message, action, later, expected) => {
  const activity = call('editWorkflow', action, message)
  // The activity stands at index 0 of its own list, so only those after it can supersede it.
  expect(supersededWorkflowActivity(activity, [activity, ...later], 0)).toBe(expected)
})
