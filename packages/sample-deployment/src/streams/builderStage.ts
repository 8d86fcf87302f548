/*
 * Writes what the builder's agent does into a chat as events of one job. All of them pass through
 * `tell`, which adds the job id. Text streams in segments: its pieces share an id and count up
 * from 0, and the finished text closes the segment and opens the next.
 */
import { isoTime } from '../clock.ts'
import type { BuilderChat } from '../data/builder.ts'
import { newId } from '../ids.ts'
import type { Activity } from '../stories/agent.ts'
import type { Stage } from '../stories/createAgent.ts'
import type { World } from '../world.ts'

export interface BuilderStage extends Stage {
  status(status: string): void
  tell(type: string, payload: Record<string, unknown>): void
}

/** A chat with the builder as the place of a story. It has no thoughts and asks nobody. */
export function createBuilderStage(
  chat: BuilderChat,
  jobId: string,
  { clock, data: { builder } }: Pick<World, 'clock' | 'data'>,
): BuilderStage {
  let segment_id = newId()
  let index = 0
  const tell: BuilderStage['tell'] = (type, payload) =>
    void builder.append(chat, type, payload, jobId)
  // Start and end of a tool call share its operation id as `call_id`; only the end resolves it.
  const toolActivity = ({ operation_id, tool, subject }: Activity, state: string) =>
    tell('tool_activity', {
      call_id: operation_id,
      operation: tool,
      state,
      subject,
      code: null,
      summary: null,
      resolves: state === 'completed',
    })
  return {
    tell,
    // Every status but `running` is taken as an end and gets a time.
    status: (status) =>
      tell('job_status', {
        status,
        invocation: 'user',
        parent_job_id: null,
        terminal_at: status === 'running' ? null : isoTime(clock.now()),
      }),
    thought: () => {},
    writing(text) {
      tell('assistant_chunk', { segment_id, index, text })
      index += 1
    },
    written(text, kind) {
      // An archived chat takes no more text, so neither the closing event nor the message is
      // added.
      if (chat.status === 'archived') return
      tell('assistant_segment', { segment_id, kind, state: 'completed' })
      // Only the final text becomes a message of the chat; other kinds remain events.
      if (kind === 'final') builder.say(chat, 'builder', text)
      segment_id = newId()
      index = 0
    },
    using: (activity) => toolActivity(activity, 'started'),
    used: (activity) => toolActivity(activity, 'completed'),
    // Answers yes at once, so a story never waits for a person here.
    decision: () => Promise.resolve(true),
    startedOver: () => {},
    failed: (code, message) => tell('error', { code, message, retryable: true }),
  }
}
