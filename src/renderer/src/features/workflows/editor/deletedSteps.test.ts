/*
 * Checks that steps deleted from a draft can be listed and brought back one at a time. Two steps
 * are removed and a third gets a label, then the graph restored by the first call goes into the
 * second, until the label is all that differs from the base.
 */
import { expect, it } from 'vitest'
import { removeWorkflowNode, updateWorkflowNode } from '@renderer/features/workflowGraph'
import type { WorkflowGraph, WorkflowNode } from '@renderer/services/loomwell/workflows/graph'
import { deletedSteps, withDeletedStep } from './deletedSteps'

const agent = (id: string, next: string): WorkflowNode => ({
  id,
  type: 'agent',
  agent: { instructions: '' },
  next,
})
const base: WorkflowGraph = {
  name: 'Report',
  trigger: { id: 'monday', type: 'schedule' },
  nodes: [
    agent('collect', 'write'),
    agent('write', 'read'),
    {
      id: 'read',
      type: 'human_review',
      choices: [
        { value: 'again', to: 'write' },
        { value: 'send', to: 'sent' },
      ],
    },
    { id: 'sent', type: 'end' },
  ],
}
const relabel = (graph: WorkflowGraph) =>
  updateWorkflowNode(graph, 'collect', (node) => ({ ...node, label: 'Collect all' }))

it('brings deleted steps back one by one, where they stood, and leaves later edits', () => {
  const graph = relabel(removeWorkflowNode(removeWorkflowNode(base, 'read'), 'write'))
  // The list follows the order of the base, not that of the deletions: `read` was removed first
  // but comes last.
  expect(deletedSteps({ base, graph }).map(({ id }) => id)).toEqual(['write', 'read'])
  const one = withDeletedStep({ base, graph }, 'write')
  expect(one).toEqual(relabel(removeWorkflowNode(base, 'read')))
  expect(withDeletedStep({ base, graph: one }, 'read')).toEqual(relabel(base))
})
