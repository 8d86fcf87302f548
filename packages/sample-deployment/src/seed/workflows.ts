/// <reference types="vite/types/importMeta.d.ts" />
import { DAY, HOUR, isoTime, MINUTE } from '../clock.ts'
import type { Person } from '../data/people.ts'
import type { WorkflowRun } from '../data/workflowRuns.ts'
import type { Workflow } from '../data/workflows.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import type { Team } from './people.ts'

const drafts = import.meta.glob<string>('./workflows/*.yaml', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** Some are kept in files, and some of the older kind are not. */
export function seedWorkflows({ clock, data }: World, { maria, tomas }: Team) {
  const { knowledge, workflowRuns, workflows } = data

  function add(owner: Person, name: string, days: number, versions: number, path?: string) {
    const file = path ? knowledge.open(path, owner).node : undefined
    const text = file?.content ?? drafts[`./workflows/${name}.yaml`] ?? ''
    const workflow = workflows.add(owner, { id: stableId(`workflow ${name}`), text, file })
    for (let saved = 0; saved < versions; saved += 1) workflows.publish(workflow)
    workflow.status = versions > 0 ? 'live' : 'draft'
    workflow.updated_at = isoTime(clock.now() - days * DAY)
    return workflow
  }
  /** A run that came to a stop, or still works at a step. */
  function ran(workflow: Workflow, ago: number, state: Partial<WorkflowRun>) {
    const [version] = workflow.versions.slice(-1)
    if (!version) return
    const accepted_at = isoTime(clock.now() - ago)
    const isOver = state.status === 'succeeded' || state.status === 'failed'
    workflowRuns.runs.push({
      id: stableId(`run ${workflow.title} ${ago}`),
      user_id: workflow.user_id,
      workflow_id: workflow.id,
      workflow_title: workflow.title,
      workflow_version_id: version.id,
      version_number: version.number,
      status: 'succeeded',
      source_kind: 'schedule',
      accepted_at,
      started_at: accepted_at,
      terminal_at: isOver ? isoTime(clock.now() - ago + 4 * MINUTE) : null,
      current_node_id: null,
      state_generation: 4,
      event_seq: 0,
      input_text: null,
      graph: version.graph,
      ...state,
    })
  }

  const report = add(maria, 'Weekly launch report', 1, 4)
  ran(report, 7 * DAY, { status: 'succeeded' })
  ran(report, 2 * HOUR, { status: 'waiting_for_human', current_node_id: 'approve' })
  const claims = add(maria, 'Answer warranty requests', 2, 11)
  ran(claims, 20 * MINUTE, {
    status: 'needs_attention',
    source_kind: 'webhook',
    current_node_id: 'check',
    input_text: 'Lamp 2-100 flickers since Sunday. Bought in Porto, order 48113.\nJoana Reis',
  })
  data.webhooks.provision(claims)
  data.webhooks.addKey(claims, 'Form on our web site')
  const invoices = add(maria, 'File supplier invoices', 6, 2)
  for (let hours = 1; hours < 120; hours += 2) ran(invoices, hours * HOUR, { status: 'succeeded' })
  add(maria, 'Welcome new resellers', 17, 0)
  const carriers = add(
    maria,
    'Carrier prices',
    14,
    3,
    'engineering/Workflows/Carrier prices.wf.yaml',
  )
  ran(carriers, 9 * HOUR, { status: 'failed', current_node_id: 'compare' })
  add(tomas, 'Weekly stock', 20, 1, 'operations/Support/Weekly stock.wf.yaml')
}
