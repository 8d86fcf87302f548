/*
 * Runs the agent that works on workflow drafts, one run for each queued job. The builder's events
 * carry both orders and reports: a queued job starts the work, a stop request aborts it, and
 * progress is appended to the same events. The stage at the end turns the agent's text and tool
 * use into such events and keeps finished text as a message.
 */
import { SECOND } from '../clock.ts'
import { isActiveJob } from '../data/workflowBuilder.ts'
import { graphText } from '../data/workflowGraph.ts'
import type { Workflow } from '../data/workflows.ts'
import { newId } from '../ids.ts'
import { createAgent, type Stage } from '../stories/createAgent.ts'
import { workflowStoryFor } from '../stories/workflowBuilder.ts'
import type { World } from '../world.ts'

/** The agent that edits workflows: it takes up every message and changes a real draft by it. */
export function startWorkflowBuilder(world: Pick<World, 'clock' | 'data' | 'settings'>) {
  const { person, workflowBuilder: builder, workflows } = world.data
  const jobs = new Map<string, AbortController>()

  async function work(workflow: Workflow, jobId: string) {
    const stopper = new AbortController()
    jobs.set(jobId, stopper)
    const tell = (type: string, payload: Record<string, unknown>) =>
      void builder.append(workflow, type, payload, jobId)
    const { messages } = builder.of(workflow)
    // The latest message of the user is the task; without one it is empty text.
    const task = messages.findLast(({ role }) => role === 'user')?.content ?? ''
    const engagement = { task, user: person(workflow.user_id), stopped: stopper.signal }
    const stage = createStage(tell, (text) => builder.say(workflow, 'builder', text))
    const { agent, play } = createAgent(stage, engagement, world)
    // Marks the draft as the builder's while the story plays; it goes back to the user after any
    // outcome that play returns.
    workflow.draft_writer = 'builder'
    const { outcome } = await play(async () => {
      tell('job_status', { status: 'running' })
      await agent.pause(SECOND)
      await workflowStoryFor(task)({
        ...agent,
        // A function rather than a value, so that a story that has written sees the new graph when
        // it asks again.
        draft: () => workflow.draft_graph,
        async runTool(tool) {
          // Showing and calling share one object and so one operation id, which lets a client
          // match the completed tool to the started one.
          const activity = { activity: 'tool', message: tool, tool, operation_id: newId() }
          agent.show(activity)
          await agent.pause(SECOND)
          await agent.call(activity)
        },
        write(graph) {
          // Written first, so that the event carries the version of the draft after the change.
          workflows.write(workflow, graphText(graph))
          tell('draft_diff', { draft_version: workflow.draft_version })
        },
        check() {
          const { issues, valid } = workflow.validation
          tell('validation', { valid })
          return issues.map(({ message }) => message)
        },
      })
    })
    jobs.delete(jobId)
    workflow.draft_writer = 'user'
    tell('job_status', { status: outcome })
  }

  builder.onEvent((workflow, { job_id, payload, type }) => {
    const status = payload['status']
    // The running status told by work comes back through this listener too, and it matches neither
    // case below.
    if (type !== 'job_status' || !job_id || !isActiveJob(status)) return
    if (status === 'queued') void work(workflow, job_id)
    if (status === 'stop_requested') jobs.get(job_id)?.abort()
  })
}

/** The chat beside a workflow as the place of a story. */
function createStage(
  tell: (type: string, payload: Record<string, unknown>) => void,
  keep: (text: string) => void,
): Stage {
  // Chunks of one segment share an id and count up from 0. After two chunks with index 0 and 1,
  // the finished segment brings a new id and the count starts at 0 again.
  let segment_id = newId()
  let index = 0
  const activity =
    (state: string): Stage['using'] =>
    ({ operation_id, tool }) =>
      tell('tool_activity', { call_id: operation_id, operation: tool, state })
  return {
    thought: () => {},
    writing(text) {
      tell('assistant_chunk', { segment_id, index, text })
      index += 1
    },
    written(text) {
      // The text is kept before the segment is announced as finished, so the message is there when
      // a client hears of it.
      keep(text)
      tell('assistant_segment', { segment_id })
      segment_id = newId()
      index = 0
    },
    using: activity('started'),
    used: activity('completed'),
    // Decisions are granted at once: nobody is asked in this chat.
    decision: () => Promise.resolve(true),
    startedOver: () => {},
    failed: (_kind, message) => tell('error', { message }),
  }
}
