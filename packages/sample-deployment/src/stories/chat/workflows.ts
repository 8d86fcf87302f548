/*
 * Plays the call that creates a workflow, saves a copy of the team's text as the person's own
 * file, and adds three drafts to the workflow store. The drafts and lostWorkflow then become the
 * workflow outputs of the agent's presentation, before the closing sentence is said. The file has
 * to be saved first, because the first draft points at it.
 */
import { nameOf } from '../../data/knowledge/nodes.ts'
import { lostWorkflow, outputOf } from '../../data/workflows.ts'
import { stableId } from '../../ids.ts'
import newWorkflow from '../../seed/workflows/new.yaml?raw'
import type { ChatAgent } from './chatAgent.ts'

const FILE = 'Weekly stock.wf.yaml'

/** Writes a workflow as a file, a draft without one, and a draft with a mistake. */
export async function writeWorkflows(agent: ChatAgent) {
  const { data } = agent.world
  const { user } = agent
  await agent.run({
    activity: 'tool_call',
    tool: 'createWorkflow',
    message: 'Weekly stock',
    action: 'completed',
  })
  // The team has the same one, from which this is copied.
  const text = data.knowledge.nodes.find(({ path }) => nameOf(path) === FILE)?.content ?? ''
  await agent.save(`~/${FILE}`, text)
  const file = data.knowledge.find(`~/${FILE}`, user)

  // The fields of the draft are spread last, so a caller can put its own text in place of the
  // shared one.
  const keep = (title: string, draft: Partial<Parameters<typeof data.workflows.add>[1]>) =>
    data.workflows.add(user, { text, id: stableId(`workflow ${title} ${user.id}`), ...draft })
  // Without the g flag only the first line that starts with "name: " changes.
  const named = (title: string, draft: string) => draft.replace(/^name: .*$/m, `name: ${title}`)
  const thanks = named('Thank new resellers', text)
  const returns = named('Lamps that come back', newWorkflow)
  agent.presentation.workflow_outputs.push(
    outputOf(keep('Weekly stock', { file }), 'created'),
    outputOf(keep('Thank new resellers', { text: thanks, file: null }), 'created'),
    outputOf(keep('Lamps that come back', { text: returns, file: null }), 'edited'),
    lostWorkflow,
  )
  await agent.say(
    'The stock is counted every Monday from now on, as soon as you save it. Two more are drafts, and one of them has no steps yet.',
  )
}
