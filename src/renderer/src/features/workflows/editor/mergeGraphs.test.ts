import { expect, it } from 'vitest'
import { removeWorkflowNode, updateWorkflowNode } from '@renderer/features/workflowGraph'
import type { WorkflowGraph, WorkflowNode } from '@renderer/services/loomwell/workflows/graph'
import { mergeGraphs } from './mergeGraphs'

const agent = (id: string, instructions: string, next?: string): WorkflowNode => ({
  id,
  type: 'agent',
  agent: { instructions },
  next,
})
const base: WorkflowGraph = {
  name: 'Report',
  trigger: { id: 'monday', type: 'schedule', cadence: { kind: 'recurring', timezone: 'UTC' } },
  nodes: [
    agent('collect', 'Collect what is open.', 'write'),
    agent('write', 'Write one page.\nBe plain.\nName the date.', 'sent'),
    { id: 'sent', type: 'end' },
  ],
}

/** Gives the first step other words, in place of a click on the form. */
const reword = (graph: WorkflowGraph, id: string, instructions: string) =>
  updateWorkflowNode(graph, id, (node) => ({ ...node, type: 'agent', agent: { instructions } }))

it('keeps an edited word and the routes that the Builder has added meanwhile', () => {
  const mine = reword(base, 'write', 'Write half a page.\nBe plain.\nName the date.')
  const review: WorkflowNode = {
    id: 'approve',
    type: 'human_review',
    choices: [{ value: 'send', to: 'sent' }],
  }
  const theirs = {
    ...reword(base, 'write', 'Write one page.\nBe plain.\nName the date and the owner.'),
    name: 'Weekly report',
  }
  theirs.nodes = theirs.nodes
    .map((node) => (node.id === 'write' ? { ...node, next: 'approve' } : node))
    .toSpliced(2, 0, review)
  const { graph, conflicts } = mergeGraphs(base, mine, theirs)
  expect(conflicts).toEqual([])
  expect(graph).toEqual({
    ...theirs,
    nodes: [
      base.nodes[0],
      agent('write', 'Write half a page.\nBe plain.\nName the date and the owner.', 'approve'),
      review,
      base.nodes[2],
    ],
  })
})

it('names the field that both have changed, and leaves the person their words', () => {
  const mine = reword(base, 'collect', 'Collect all.')
  const { graph, conflicts } = mergeGraphs(base, mine, reword(base, 'collect', 'Collect nothing.'))
  expect(graph).toEqual(mine)
  expect(conflicts).toEqual(['Instructions of “Collect”'])
})

it('keeps a deleted step that the Builder has changed, with the way to it', () => {
  const theirs = reword(base, 'write', 'Write two pages.')
  expect(mergeGraphs(base, removeWorkflowNode(base, 'write'), theirs).graph).toEqual(theirs)
})

it('leads nowhere that the Builder has removed, and gives a webhook no cadence', () => {
  const mine = { ...base, trigger: { id: 'monday', type: 'webhook' } }
  const theirs = removeWorkflowNode(
    { ...base, trigger: { ...base.trigger, cadence: { kind: 'one_shot' } } },
    'write',
  )
  const { graph } = mergeGraphs(base, mine, theirs)
  expect(graph.trigger).toEqual({ id: 'monday', type: 'webhook' })
  expect(graph.nodes).toEqual([
    agent('collect', 'Collect what is open.'),
    { id: 'sent', type: 'end' },
  ])
})
