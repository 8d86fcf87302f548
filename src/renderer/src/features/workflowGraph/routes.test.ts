/*
 * Compares the lines that workflowRouteLines gives for a review, an agent with branches and agents
 * with a plain next step.
 */
import { expect, it } from 'vitest'
import type { WorkflowNode } from '@renderer/services/loomwell/workflows/graph'
import { workflowRouteLines } from './routes'

const agent: WorkflowNode = { id: 'a', type: 'agent', agent: {} }

// The cases fix what a limit of 0 does: it is left out on a branch and on a simple next step, but
// shown on the fallback and as the correction limit. Routes without a name are counted from 1, as
// in "Choice 3", and those without a target say so.
it.each<[string, WorkflowNode, string[]]>([
  [
    'a review',
    {
      id: 'r',
      type: 'human_review',
      choices: [
        { label: 'Send it', value: 'send', to: 'send' },
        { value: 'change', to: 'write', iteration_guard: 3 },
        {},
      ],
    },
    ['Send it (send) → send', 'change → write (up to 3 iterations)', 'Choice 3 → No target'],
  ],
  [
    'an agent with branches',
    {
      ...agent,
      next: 'b',
      next_iteration_guard: 0,
      routing: {
        tag: 'stock',
        correction_limit: 0,
        branches: [
          { pattern: 'low', guidance: 'Below 100', to: 'order', iteration_guard: 0 },
          { to: 'x' },
        ],
        otherwise: {},
      },
    },
    [
      'Result tag: stock',
      'Correction limit: 0',
      'low — Below 100 → order',
      'Branch 2 → x',
      'Otherwise → No target',
      'Fallback Next → b (up to 0 iterations)',
    ],
  ],
  ['a simple step', { ...agent, next: 'b', next_iteration_guard: 0 }, ['Next: b']],
  ['the last step', agent, ['Next: No next node configured']],
])('tells where %s leads', (_, node, lines) => {
  expect(workflowRouteLines(node)).toEqual(lines)
})
