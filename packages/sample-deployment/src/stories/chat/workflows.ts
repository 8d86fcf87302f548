import { isoTime } from '../../clock.ts'
import { nameOf } from '../../data/knowledge/nodes.ts'
import { lostWorkflow, outputOf, type Workflow } from '../../data/workflows.ts'
import { stableId } from '../../ids.ts'
import { sha256 } from '../../sha256.ts'
import type { ChatAgent } from './chatAgent.ts'

const FILE = 'Weekly stock.wf.yaml'

/** Writes a workflow as a file, a draft without one, and a draft with a mistake. */
export async function writeWorkflows(agent: ChatAgent) {
  const { clock, data } = agent.world
  const { user } = agent
  await agent.run({
    activity: 'tool_call',
    tool: 'createWorkflow',
    message: 'Weekly stock',
    action: 'completed',
  })
  // The team has the same one, from which this is copied.
  const source = data.knowledge.nodes.find(({ path }) => nameOf(path) === FILE)?.content ?? ''
  await agent.save(`~/${FILE}`, source)
  const document = data.knowledge.find(`~/${FILE}`, user)
  const now = isoTime(clock.now())

  function keep(title: string, more: Partial<Workflow> = {}): Workflow {
    const id = stableId(`workflow ${title} ${user.id}`)
    const workflow: Workflow = {
      id,
      user_id: user.id,
      title,
      status: 'draft',
      draft_version: 1,
      draft_writer: 'user',
      validation: { valid: true, issues: [] },
      active_version_id: null,
      active_version_number: null,
      has_draft_changes: true,
      updated_at: now,
      source: null,
      ...more,
    }
    data.workflows = [...data.workflows.filter((each) => each.id !== id), workflow]
    return workflow
  }
  const revision = document?.revision ?? ''
  const bound = keep('Weekly stock', {
    source: {
      state: 'bound',
      validation_state: 'validated',
      binding_id: stableId(`binding ${user.id}`),
      document_id: document?.id ?? '',
      source_path: `~/${FILE}`,
      filename: FILE,
      checked_at: now,
      observed_revision: revision,
      observed_hash: sha256(source),
      projected_revision: revision,
      validated_revision: revision,
    },
  })
  const issues = [{ code: 'missing_step', path: 'steps[1]', message: 'This step leads nowhere.' }]
  agent.presentation.workflow_outputs.push(
    outputOf(bound, 'created'),
    outputOf(keep('Thank new resellers'), 'created'),
    outputOf(keep('Lamps that come back', { validation: { valid: false, issues } }), 'edited'),
    lostWorkflow,
  )
  await agent.say(
    'The stock is counted every Monday from now on, as soon as you save it. Two more are drafts, and one of them has a step that leads nowhere.',
  )
}
