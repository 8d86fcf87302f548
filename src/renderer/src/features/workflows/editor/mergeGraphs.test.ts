/*
 * Checks the three-way merge of a base draft, the person's graph and the one that the Builder or a
 * colleague has written meanwhile. The arguments come in that order, and swapping the last two
 * changes who wins a conflict. Besides the merged graph, the tests look at what is reported along
 * with it: conflicts, the other side's texts, steps that were returned or kept, and renamed
 * questions.
 */
import { expect, it } from 'vitest'
import {
  emptyCapabilities,
  insertQuestionNode,
  removeWorkflowNode,
  updateWorkflowNode,
  workflowGraphConnections,
} from '@renderer/features/workflowGraph'
import type { WorkflowGraph, WorkflowNode } from '@renderer/services/loomwell/workflows/graph'
import { mergeGraphs } from './mergeGraphs'

/**
 * Without `next` the property is there but undefined. `toEqual` treats that like a missing one, so
 * this also describes a step whose route was taken away.
 */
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
  // Mine changes the first line of the instructions and theirs the third, so both changes fit into
  // one text without a conflict.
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
  // `map` and `toSpliced` return new arrays, so `base` stays as it was for the other tests. The
  // review goes in at index 2, between `write` and `sent`.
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
  const theirs = reword(base, 'collect', 'Collect nothing.')
  const { graph, conflicts, otherTexts } = mergeGraphs(base, mine, theirs)
  // Here both sides have changed the same single line, so the texts cannot be joined. The person's
  // version goes into the graph, and the other one is handed back separately so that it is not
  // lost.
  expect(graph).toEqual(mine)
  expect([...otherTexts.values()]).toEqual(['Collect nothing.'])
  expect(conflicts).toEqual(['Instructions of “Collect”'])
})

it('keeps a step that one has deleted and the other changed, with the way to it', () => {
  const [changed, without] = [
    reword(base, 'write', 'Two pages.'),
    removeWorkflowNode(base, 'write'),
  ]
  // A change outweighs a deletion, whichever side made it. The graph is the same both times, with
  // the route from `collect`; what differs is the report: `returned` when the person had deleted
  // the step, `kept` when the other side had.
  expect(mergeGraphs(base, without, changed)).toMatchObject({
    graph: changed,
    returned: ['“Write”'],
  })
  expect(mergeGraphs(base, changed, without)).toMatchObject({ graph: changed, kept: ['“Write”'] })
})

const waysOf = (graph: WorkflowGraph) =>
  workflowGraphConnections(graph).map(({ source, target }) => `${source} > ${target}`)
/** What the Builder puts behind a step. */
const insert = (graph: WorkflowGraph, after: string, added: WorkflowNode): WorkflowGraph => ({
  ...graph,
  nodes: graph.nodes.flatMap((node) =>
    node.id === after ? [{ ...node, next: added.id }, added] : [node],
  ),
})

it('leaves the Builder its new steps when the person asks or deletes in the same place', () => {
  const theirs = insert(base, 'collect', agent('sort', 'Sort it.', 'write'))
  // Both sides put something between `collect` and `write`. The two are chained, the person's
  // question first, so its route has to turn from `write` to `sort`.
  const asking = mergeGraphs(base, insertQuestionNode(base, 'collect'), theirs)
  expect(waysOf(asking.graph)).toEqual([
    'monday > collect',
    'collect > question_1',
    'question_1 > sort',
    'sort > write',
    'write > sent',
  ])
  // The Builder has not touched `write` itself, so the deletion holds, unlike in the test before.
  // The new step stays, but its route to `write` goes.
  const deleting = mergeGraphs(base, removeWorkflowNode(base, 'write'), theirs)
  expect(waysOf(deleting.graph)).toEqual(['monday > collect', 'collect > sort'])
})

it('keeps both of two questions that got the same id', () => {
  // The first question added to this graph is called `question_1` on either side, although the two
  // are different steps.
  const ask = (after: string, question: string) =>
    updateWorkflowNode(insertQuestionNode(base, after), 'question_1', (node) => ({
      ...node,
      question,
    }))
  // Theirs keeps the id and mine becomes `question_2`, together with the routes to and from it.
  // The map of renamed ids lets a caller follow a step that it knew by its old id.
  const { graph, renamed } = mergeGraphs(base, ask('write', 'Mine?'), ask('collect', 'Theirs?'))
  expect(waysOf(graph)).toEqual([
    'monday > collect',
    'collect > question_1',
    'question_1 > write',
    'write > question_2',
    'question_2 > sent',
  ])
  expect(graph.nodes).toContainEqual(
    expect.objectContaining({ id: 'question_2', question: 'Mine?' }),
  )
  expect([...renamed]).toEqual([['question_1', 'question_2']])
})

it('has a review once that stayed for the person, however many steps lead to it', () => {
  const review: WorkflowNode = { id: 'read', type: 'human_review', choices: [{ to: 'sent' }] }
  const nodes = [agent('collect', 'Collect.', 'read'), agent('write', 'Write.', 'read')]
  const without = { ...base, nodes: [...nodes, { id: 'sent', type: 'end' }] }
  const mine = { ...base, nodes: [...nodes, review, { id: 'sent', type: 'end' }] }
  // Base and theirs go through the same removal, so the name is all that theirs changes. Mine adds
  // the review and two routes to it; following each route must not add the step a second time.
  const { graph } = mergeGraphs(removeWorkflowNode(without, 'read'), mine, {
    ...removeWorkflowNode(without, 'read'),
    name: 'Theirs',
  })
  expect(graph).toEqual({ ...mine, name: 'Theirs' })
})

it('allows no step what neither side has allowed it', () => {
  const withTools = (change: object) =>
    updateWorkflowNode(base, 'write', (node) => ({
      ...node,
      type: 'agent',
      agent: { instructions: 'Write.', capabilities: { ...emptyCapabilities(), ...change } },
    }))
  const mine = withTools({ web_search: true })
  // Each side has switched on a different tool. Merging them one by one would give the step both,
  // a combination that nobody chose, so the person's set is taken whole and the field is reported
  // as a conflict.
  const { graph, conflicts } = mergeGraphs(
    withTools({}),
    mine,
    withTools({ external_image_search: true }),
  )
  expect(graph).toEqual(mine)
  expect(conflicts).toEqual(['Tools and MCPs of “Write”'])
})

it('leads nowhere that the Builder has removed, and gives a webhook no cadence', () => {
  const mine = { ...base, trigger: { id: 'monday', type: 'webhook' } }
  const theirs = removeWorkflowNode(
    { ...base, trigger: { ...base.trigger, cadence: { kind: 'one_shot' } } },
    'write',
  )
  // The person has made the trigger a webhook while the other side changed its cadence and removed
  // `write`. Merged field by field, the webhook would get a `one_shot` cadence.
  const { graph } = mergeGraphs(base, mine, theirs)
  expect(graph.trigger).toEqual({ id: 'monday', type: 'webhook' })
  // The person's `collect` still leads to `write`, which they had not changed. With that step
  // gone, the route has to go too, or it would point at nothing.
  expect(graph.nodes).toEqual([
    agent('collect', 'Collect what is open.'),
    { id: 'sent', type: 'end' },
  ])
})
