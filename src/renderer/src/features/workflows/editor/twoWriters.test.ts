/*
 * Plays random sessions in which a person edits a workflow through the editor while the Builder
 * writes to the same draft in a test deployment, with faults thrown in between. Each edit leaves a
 * word of its own in the graph, so a plain text search at the end tells whether one was lost or
 * doubled. A round plays thirty turns, then clears the faults and saves until no local edit is
 * left. All rounds share one deployment, but each has its own workflow, connection and seed.
 */
import { attackRounds } from '@shared/testing/attack'
import { randomFrom } from '@shared/testing/randomFrom'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import {
  emptyCapabilities,
  insertQuestionNode,
  updateWorkflowNode,
  workflowGraphConnections,
} from '@renderer/features/workflowGraph'
import {
  isAgentNode,
  isReviewNode,
  type WorkflowGraph,
  type WorkflowNode,
} from '@renderer/services/loomwell/workflows/graph'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { openWorkflowEditor } from './createWorkflowEditor'

/** Set `ATTACK_ROUNDS` to a large number after a change of how edits are saved or joined. */
const ROUNDS = attackRounds(20)

/**
 * “Do:” is the mark behind which tell puts the person's words, so it has to stand in the
 * instructions of each new step.
 */
const step = (id: string, next: string): WorkflowNode => ({
  id,
  type: 'agent',
  agent: { instructions: 'Do:', capabilities: emptyCapabilities() },
  next,
})
const FIRST = {
  schema_version: 1,
  action_mode: 'auto',
  name: 'Report',
  trigger: { id: 'order', type: 'webhook' },
  nodes: [step('a', 'b'), step('b', 'c'), step('c', 'end'), { id: 'end', type: 'end' }],
}

/** A person changes a line, the Builder adds another one below it. */
const tell = (graph: WorkflowGraph, id: string, who: 'person' | 'Builder', word: string) =>
  updateWorkflowNode(graph, id, (node) => {
    if (isReviewNode(node)) return { ...node, question: `${node.question ?? ''} ${word}` }
    if (!isAgentNode(node)) return node
    // The two write in different places of one text: from “Do:” the person makes “Do: <0>” and the
    // Builder “Do:”, an empty line and “<1>”. Joining them has to keep both.
    const before = node.agent.instructions ?? ''
    const instructions =
      who === 'person' ? before.replace('Do:', `Do: ${word}`) : `${before}\n\n${word}`
    return { ...node, agent: { ...node.agent, instructions } }
  })

/** Puts a step of the Builder behind another one. */
function addStep(graph: WorkflowGraph, id: string, added: string): WorkflowGraph {
  const place = graph.nodes.findIndex((node) => node.id === id)
  const before = graph.nodes[place]
  if (!isAgentNode(before) || !before.next) return graph
  // Keeps the chain whole: where a led to b, a now leads to the added step and that one to b.
  const steps = [{ ...before, next: added }, step(added, before.next)]
  return { ...graph, nodes: graph.nodes.toSpliced(place, 1, ...steps) }
}

function reachedSteps(graph: WorkflowGraph): string[] {
  const reached = new Set([graph.trigger.id])
  const routes = workflowGraphConnections(graph)
  // Iterating a Set also visits what is added during the loop, so this follows the routes until
  // nothing new turns up. A circle ends too, since an id enters only once.
  for (const id of reached) {
    for (const { source, target } of routes) if (source === id) reached.add(target)
  }
  return [...reached].filter((id) => id !== graph.trigger.id)
}

const faults = [
  { path: /\/draft$/, cut: 'answer' },
  { path: /\/draft$/, cut: 'request' },
  { path: /\/save$/, cut: 'answer' },
  { path: /\/save$/, answer: { status: 503 } },
  { path: /\/workspace$/, cut: 'request' },
] as const

it(
  'a person and the Builder lose no word and no step to each other, whatever fails',
  { timeout: 60_000 + ROUNDS * 1000 },
  async () => {
    const clock = createTestClock()
    const deployment = await startDeployment({ clock })
    const { people, workflows } = deployment.data
    const [maria] = people
    if (!maria) throw new Error('It takes a person.')
    const settle = async (ms = 0) => {
      await clock.advance(ms)
      // Moving the test clock is not enough: the short real pause gives pending promises and other
      // real work a chance to go on.
      await new Promise((resolve) => setTimeout(resolve, 3))
    }

    for (let seed = 1; seed <= ROUNDS; seed += 1) {
      const random = randomFrom(seed)
      const connection = testConnection(signInTo(deployment).session, { clock })
      const api = createWorkflowWorkspaceApi(connection.transport, 3)
      const workflow = workflows.add(maria, { text: JSON.stringify(FIRST) })
      const words: string[] = []
      const newWord = () => {
        // The name is built before the push, so the first word is “<0>”, and the length less one
        // names the same word afterwards. The brackets keep “<1>” from being found within “<12>”.
        words.push(`<${words.length}>`)
        return `<${words.length - 1}>`
      }
      // Leaves out the last node, the end, which takes no word: with four nodes the index runs
      // from 0 to 2.
      const anyStep = ({ nodes }: WorkflowGraph) =>
        nodes[Math.floor(random() * (nodes.length - 1))]?.id ?? ''

      let editor = openWorkflowEditor(connection, api, workflow.id)
      let leave = editor.start()
      let saving: AbortController | null = null
      const isReady = () => {
        const { isRestored } = editor.edits.store.getState()
        return isRestored && editor.store.getState().workflow !== null
      }
      const becomeReady = async () => {
        while (!isReady()) await settle(100)
      }
      await becomeReady()
      const shown = () =>
        editor.edits.store.getState().local?.graph ?? editor.store.getState().workflow?.draft_graph

      function save() {
        const attempt = new AbortController()
        saving = attempt
        const end = () => {
          // An attempt of an editor that was left may end late, and must not clear the mark of a
          // newer one.
          if (saving === attempt) saving = null
        }
        // A failed attempt ends like a good one. The edits are still local then, and a later save
        // takes them along.
        editor.save(attempt.signal).then(end, end)
      }
      function personEdits() {
        const graph = shown()
        if (!graph || saving) return
        const id = anyStep(graph)
        const step = graph.nodes.find((node) => node.id === id)
        const next = graph.nodes.find((node) => isAgentNode(step) && node.id === step.next)
        // As the form does: no question follows another.
        const canAsk = next !== undefined && !isReviewNode(next)
        const asked = canAsk && random() < 0.2 ? insertQuestionNode(graph, id) : graph
        // The word goes to the question just put in, if there is one, and otherwise to the step
        // that was drawn.
        const added = asked.nodes.find((node) => !graph.nodes.includes(node) && isReviewNode(node))
        editor.edit(tell(asked, added?.id ?? id, 'person', newWord()))
      }
      function builderEdits() {
        const graph: WorkflowGraph = workflow.draft_graph
        const id = anyStep(graph)
        const isAgent = graph.nodes.some((node) => node.id === id && isAgentNode(node))
        // Has to come before newWord is called: a word that is taken but written nowhere would
        // count as lost.
        if (!isAgent) return
        // The id is new each time, since the write below takes a word and so raises the count.
        const grown = random() < 0.3 ? addStep(graph, id, `new_${words.length}`) : graph
        workflows.write(workflow, JSON.stringify(tell(grown, id, 'Builder', newWord())))
      }

      for (let turn = 0; turn < 30; turn += 1) {
        // While a save runs, the share of saving falls to refresh, which then has 20 instead of 5
        // percent. From 0.9 on, nobody does anything in this turn.
        const chance = random()
        if (chance < 0.35) personEdits()
        else if (chance < 0.55) builderEdits()
        else if (chance < 0.7 && !saving) save()
        else if (chance < 0.75) void editor.refresh()
        else if (chance < 0.8) {
          leave()
          // The attempt belongs to the editor just left. Without this, the new one could neither
          // be edited nor saved until that attempt ends.
          saving = null
          editor = openWorkflowEditor(connection, api, workflow.id)
          leave = editor.start()
          await becomeReady()
        } else if (chance < 0.9) {
          deployment.faults.add(faults[Math.floor(random() * faults.length)] ?? {})
        }
        if (random() < 0.6) await settle(random() < 0.3 ? 1000 : 0)
      }

      // Without this, faults still waiting could hit the final saves as well.
      deployment.faults.clear()
      const isDirty = () => editor.edits.store.getState().local !== null
      while (saving || isDirty()) {
        if (!saving) save()
        await settle(500)
      }
      leave()
      const end: WorkflowGraph = workflow.draft_graph
      const text = JSON.stringify(end)
      // A word that stands once splits the text into two parts, so more than two parts mean that
      // it was doubled. The seed stands on both sides only to show up in a failure, so that the
      // round can be repeated.
      expect({
        seed,
        lost: words.filter((word) => !text.includes(word)),
        twice: words.filter((word) => text.split(word).length > 2),
        cutOff: end.nodes.map(({ id }) => id).filter((id) => !reachedSteps(end).includes(id)),
      }).toEqual({ seed, lost: [], twice: [], cutOff: [] })
    }
  },
)
