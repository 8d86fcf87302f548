/*
 * Runs the graph edits on one small graph and compares what comes back. Where an edit does not
 * apply, the tests ask for the very same object with `toBe`, not for an equal copy.
 */
import { expect, it } from 'vitest'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { insertQuestionNode, removeWorkflowNode, updateWorkflowNode } from './edits'

/**
 * Has a route of each kind into `send`, an id that a new question would otherwise take, and a step
 * of a type that the edits do not know.
 */
const graph: WorkflowGraph = {
  name: 'Letters',
  trigger: { id: 'start', type: 'schedule' },
  nodes: [
    { id: 'draft', type: 'agent', agent: {}, next: 'send', next_iteration_guard: 2 },
    {
      id: 'sort',
      type: 'agent',
      agent: {},
      next: 'send',
      routing: {
        tag: 'kind',
        branches: [
          { to: 'draft', pattern: 'late' },
          { to: 'send', pattern: 'soon' },
          { to: 'question_1', pattern: 'odd' },
        ],
        otherwise: { to: 'send' },
      },
    },
    {
      id: 'question_1',
      type: 'human_review',
      choices: [
        { to: 'send', value: 'yes' },
        { to: 'draft', value: 'no' },
      ],
    },
    { id: 'pause', type: 'wait', label: 'A kind that nobody knows here' },
    { id: 'send', type: 'end' },
  ],
}

it('removes a step with every route to it, and leaves the rest as it was', () => {
  // `send` is reached by `next`, a branch, `otherwise` and a choice, and all four go. The branches
  // and choices that lead elsewhere keep their order.
  expect(removeWorkflowNode(graph, 'send')).toEqual({
    ...graph,
    nodes: [
      { id: 'draft', type: 'agent', agent: {}, next_iteration_guard: 2 },
      {
        id: 'sort',
        type: 'agent',
        agent: {},
        routing: {
          tag: 'kind',
          branches: [
            { to: 'draft', pattern: 'late' },
            { to: 'question_1', pattern: 'odd' },
          ],
        },
      },
      { id: 'question_1', type: 'human_review', choices: [{ to: 'draft', value: 'no' }] },
      { id: 'pause', type: 'wait', label: 'A kind that nobody knows here' },
    ],
  })
})

it('puts a question between an agent and its next step', () => {
  const { nodes } = insertQuestionNode(graph, 'draft')
  // `question_1` is taken, so the new step gets the next number, and it stands directly after its
  // agent.
  expect(nodes.map(({ id }) => id).slice(0, 3)).toEqual(['draft', 'question_2', 'sort'])
  expect(nodes.slice(0, 2)).toMatchObject([
    { next: 'question_2', next_iteration_guard: 2 },
    { question: '', response_mode: 'required', choices: [{ value: 'continue', to: 'send' }] },
  ])
  // One case for each refusal: `sort` has routing, `question_1` is a review, `send` is an end, and
  // the last id belongs to no node.
  for (const id of ['sort', 'question_1', 'send', 'unknown']) {
    expect(insertQuestionNode(graph, id)).toBe(graph)
  }
})

it('never takes the trigger for a step', () => {
  // No node has the trigger's id, so without the early return both edits would still build a new
  // graph with equal content.
  expect(updateWorkflowNode(graph, 'start', (node) => ({ ...node, label: 'x' }))).toBe(graph)
  expect(removeWorkflowNode(graph, 'start')).toBe(graph)
})
