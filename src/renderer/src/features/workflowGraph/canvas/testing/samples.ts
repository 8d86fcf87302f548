/*
 * Supplies workflow graphs as plain data: two written out by hand and one computed to a wanted
 * size. Steps name each other by id, so an id that changes has to change in the routes that lead
 * to it as well. The hand-written graphs share a small builder for agent steps, while the computed
 * one derives its ids from positions and takes its variety from a seeded number sequence.
 */
import type {
  AgentNode,
  WorkflowGraph,
  WorkflowNode,
} from '@renderer/services/loomwell/workflows/graph'

const agent = (
  id: string,
  label: string,
  next?: string,
  routing?: AgentNode['routing'],
): AgentNode => ({
  id,
  type: 'agent',
  label,
  agent: {
    instructions: 'Read what came before, decide what matters, and write it down in one page.',
  },
  next,
  routing,
})

export const report: WorkflowGraph = {
  name: 'Weekly launch report',
  trigger: { id: 'monday', label: 'Every Monday morning', type: 'schedule' },
  nodes: [
    agent('collect', 'Collect what is open', 'write'),
    agent('write', 'Write the report', 'approve'),
    {
      id: 'approve',
      type: 'human_review',
      label: 'Approve the report',
      choices: [
        { label: 'Send it', to: 'send' },
        { label: 'Change it', to: 'write' },
        { label: 'Not this week', to: 'skipped' },
      ],
    },
    agent('send', 'Send it to the team', 'sent'),
    { id: 'skipped', type: 'end', label: 'No report this week' },
    { id: 'sent', type: 'end', label: 'Report sent' },
  ],
}

/** Many branches: steps that are left out, several ways back, two labels on one route, an unused step. */
export const claims: WorkflowGraph = {
  name: 'Warranty claims',
  trigger: { id: 'form', label: 'A claim arrives', type: 'webhook' },
  nodes: [
    agent('check', 'Check the claim', 'photos', {
      branches: [
        { pattern: 'covered', to: 'offer' },
        { pattern: 'not covered', to: 'refuse' },
        { pattern: 'not a claim', to: 'closed' },
      ],
    }),
    agent('photos', 'Ask for photos', 'check'),
    agent('offer', 'Choose a replacement', 'review'),
    agent('refuse', 'Write the refusal', 'review'),
    {
      id: 'review',
      type: 'human_review',
      label: 'Look it over',
      choices: [
        { label: 'Yes', to: 'answer' },
        { label: 'Yes, and call them', to: 'answer' },
        { label: 'Choose another one', to: 'offer' },
        { label: 'Check again', to: 'check' },
        { label: 'Close it', to: 'closed' },
      ],
    },
    agent('answer', 'Answer the customer', 'done', { branches: [], otherwise: { to: 'answer' } }),
    { id: 'done', type: 'end', label: 'Claim answered' },
    { id: 'closed', type: 'end', label: 'Closed without an answer' },
    agent('survey', 'Ask how it went', 'done'),
  ],
}

/** A graph of any size with branches, skipped steps and loops; the same one for the same seed. */
export function manySteps(count: number, seed = 1): WorkflowGraph {
  let state = seed
  // The order of the draws is part of the result: a review step takes two, first below 6 and then
  // below 9, so an extra draw changes the routes after it. Seed 1 gives 48271 and then 182605794,
  // which become 1 and 6.
  const random = (below: number) => {
    // With a state below the modulus the product stays under 2^47, so a number holds it exactly. A
    // seed of 0 would stay 0.
    state = (state * 48271) % 2147483647
    return state % below
  }
  // Targets past either end land on the last or the first step, so no route leads out of the
  // graph.
  const id = (place: number) => `step_${Math.min(count - 1, Math.max(0, place))}`
  const nodes = Array.from({ length: count }, (_, place): WorkflowNode => {
    const label = `Step ${place + 1} of a long process`
    // Comes before the choice by position, so the last step is an end even where a review would be
    // due.
    if (place === count - 1) return { id: id(place), type: 'end', label }
    // Position 3 of each five jumps over position 4, so the two are branches that meet again:
    // steps 3 and 4 both lead to 5.
    if (place % 5 !== 2) return agent(id(place), label, id(place + (place % 5 === 3 ? 2 : 1)))
    // With seed 1 and at least seven steps, step 2 leads to 3, 4, 2 + 3 + 1 = 6, and 2 - 6 = -4,
    // which becomes 0. A last draw of 0 leads the step to itself.
    const choices = [
      { label: 'Go on', to: id(place + 1) },
      { label: 'The other way', to: id(place + 2) },
      { label: 'The short way', to: id(place + 3 + random(6)) },
      { label: 'Once more', to: id(place - random(9)) },
    ]
    return { id: id(place), type: 'human_review', label, choices }
  })
  return { name: `${count} steps`, trigger: { id: 'start', type: 'schedule' }, nodes }
}
