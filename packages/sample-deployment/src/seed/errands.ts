/*
 * Replays a finished background run through the run store: it launches the run, then appends its
 * events in the order they would come, from running to succeeded. Only afterwards are the times
 * moved into the past, to the span given by the occasion.
 */
import { isoTime } from '../clock.ts'
import { selectorOf } from '../data/agents.ts'
import type { Person } from '../data/people.ts'
import type { World } from '../world.ts'
import type { Errand } from './conversations.ts'

interface Occasion {
  conversation_id: string
  turn_id: string
  startedAt: number
  endedAt: number
}

/** Leaves behind what a background run leaves behind that went well. */
export function tellErrand(
  { data: { agents, runs } }: World,
  user: Person,
  { agent, result, task, think, tools }: Errand,
  { conversation_id, endedAt, startedAt, turn_id }: Occasion,
) {
  const worker = agents.find(({ name }) => name === agent)
  // If no agent has this name, the name itself serves as the selector.
  const run = runs.launch(
    {
      conversation_id,
      parent_turn_id: turn_id,
      alias: agent,
      agent_selector: worker ? selectorOf(worker) : agent,
      agent_name: agent,
      task,
    },
    user,
  )
  runs.append(run, 'status', { status: 'running' })
  runs.append(run, 'reasoning_summary', { text: think, attempt: 1 })
  for (const tool of tools) runs.append(run, 'activity', { tool, group: null })
  runs.append(run, 'output_delta', { delta: result, output_seq: 1 })
  runs.append(run, 'result', { final_response: result })
  runs.append(run, 'status', { status: 'succeeded' })

  const events = runs.events(run.id)
  events.forEach((event, position) => {
    // Spreads the events evenly, the first at startedAt and the last at endedAt. With five events
    // the third is at 0.5, halfway. The five fixed appends above keep the divisor from being zero.
    const share = position / (events.length - 1)
    event.created_at = isoTime(startedAt + share * (endedAt - startedAt))
  })
  const [created_at, completed_at] = [isoTime(startedAt), isoTime(endedAt)]
  Object.assign(run, { created_at, updated_at: completed_at, completed_at, parent_active: false })
}
