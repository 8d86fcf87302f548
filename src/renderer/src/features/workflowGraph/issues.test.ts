/*
 * Checks how issues of a workflow are worded and tied to a step, and when the choice of an e-mail
 * account is asked for. All cases share one graph, whose order matters because the paths count its
 * nodes from 0.
 */
import { expect, it } from 'vitest'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { shownIssues, workflowEmailIssue } from './issues'

const sends = { send_email: true, email_provider: null }
/**
 * "write" sends e-mail but names no provider at all, which differs from the null of the two steps
 * after it.
 */
const graph: WorkflowGraph = {
  name: 'Report',
  trigger: { id: 'monday', type: 'schedule' },
  nodes: [
    { id: 'write', type: 'agent', agent: { capabilities: { send_email: true } } },
    { id: 'mail', type: 'agent', label: 'Mail it', agent: { capabilities: sends } },
    { id: 'again', type: 'agent', agent: { capabilities: sends } },
  ],
}

// nodes[7] is past the end and "name" belongs to no step, so both keep their message and get a
// null nodeId.
it.each([
  ['trigger.cadence', 'x', 'No time', 'No time', 'monday'],
  ['nodes[1].agent', 'x', 'No model', 'Mail it: No model', 'mail'],
  ['nodes[7]', 'x', 'Gone', 'Gone', null],
  ['name', 'x', 'No name', 'No name', null],
  [
    'nodes[0].agent.scope',
    'space_unavailable',
    'Lost',
    'Write has a Space selection that is no longer valid. Ask the Builder to select Spaces you can access.',
    'write',
  ],
])('tells whom an issue at %s concerns', (path, code, message, text, nodeId) => {
  expect(shownIssues(graph, [{ path, code, message }])).toMatchObject([{ text, nodeId }])
})

it('leads to a chat where a workflow has no Builder', () => {
  const issue = { path: 'nodes[0].agent.scope', code: 'space_scope_required', message: 'None' }
  expect(shownIssues(graph, [issue], false)[0]?.text).toMatch(/Use “Ask in Chat” to select the/)
})

it('asks once for the account that sends, and only where a choice is open', () => {
  // "mail" and "again" both lack an account, and the first, at place 1, is named. With "write"
  // alone there is nothing to ask.
  expect(workflowEmailIssue(graph)?.path).toBe('nodes[1].agent.capabilities.email_provider')
  expect(workflowEmailIssue({ ...graph, nodes: graph.nodes.slice(0, 1) })).toBeNull()
})
