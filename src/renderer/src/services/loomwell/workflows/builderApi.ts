import {
  type Checked,
  flag,
  having,
  listOf,
  nullable,
  oneOf,
  text,
  wholeNumber,
} from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'
import type { WorkflowProtocol } from './workflowRequests'

/** The one conversation in which an agent builds a workflow, and how far it is. */
export const isWorkflowBuilderChat = having(
  { last_message_seq: wholeNumber(), last_event_seq: wholeNumber() },
  { active_job_status: nullable(text) },
)

const isMessage = having({
  id: text,
  sequence: wholeNumber(),
  role: oneOf(['user', 'builder']),
  content: text,
  created_at: text,
})
export type WorkflowBuilderMessage = Checked<typeof isMessage>

export const isWorkflowBuilderEvent = having(
  {
    v: oneOf([1]),
    /** Counts the events of one workflow, without a gap. */
    seq: wholeNumber(),
    workflow_id: text,
    chat_id: text,
    type: text,
    payload: isRecord,
  },
  { job_id: nullable(text), at: nullable(text), id: nullable(text) },
)
export type WorkflowBuilderEvent = Checked<typeof isWorkflowBuilderEvent>

const hasChat = having({ chat: isWorkflowBuilderChat })
const hasMessages = having({ messages: listOf(isMessage) })
const isEventPage = having({
  events: listOf(isWorkflowBuilderEvent),
  has_more: flag,
  /** The number of the last event; on an empty page the one that was asked for. */
  next_seq: wholeNumber(),
})
const isAccepted = having({ message_id: text, sequence: wholeNumber(), status: text })
const hasStatus = having({ status: text })

const PAGE = 100

/** The agent that edits a workflow's draft. What it does arrives as events. */
export function createWorkflowBuilderApi(
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  protocol: WorkflowProtocol,
) {
  const named = { protocol: protocol === 3 ? 3 : undefined }
  const pathOf = (id: string, action = '') =>
    `/workflows/${encodeSegment(id)}/builder${action}${formQuery(named)}`
  const post = (path: string, jsonBody?: object) =>
    fetchLoomwellJson(path, { method: 'POST', jsonBody })

  return {
    /** Returns the conversation, and begins it if there is none. */
    async openChat(id: string, signal?: AbortSignal) {
      const request = { method: 'POST', changesNoPage: true, signal }
      const answer = await fetchLoomwellJson(pathOf(id), request)
      return admit(answer, hasChat).chat
    },
    /** At most 100 messages after a number. */
    async history(id: string, after = 0, signal?: AbortSignal): Promise<WorkflowBuilderMessage[]> {
      const query = formQuery({ after_sequence: after, limit: PAGE, ...named })
      const path = `/workflows/${encodeSegment(id)}/builder/history${query}`
      return admit(await fetchLoomwellJson(path, { signal }), hasMessages).messages
    },
    /** At most 100 events after a number. */
    async events(id: string, after = 0, highWatermark?: number, signal?: AbortSignal) {
      const range = { after_seq: after, limit: PAGE, ...named, high_watermark: highWatermark }
      const path = `/workflows/${encodeSegment(id)}/builder/events${formQuery(range)}`
      return admit(await fetchLoomwellJson(path, { signal }), isEventPage)
    },
    async send(id: string, message: { idempotency_key: string; content: string }) {
      return admit(await post(pathOf(id, '/messages'), message), isAccepted)
    },
    async stop(id: string): Promise<string> {
      return admit(await post(pathOf(id, '/stop')), hasStatus).status
    },
    /** Returns the empty conversation. */
    async clear(id: string) {
      return admit(await post(pathOf(id, '/clear')), hasChat).chat
    },
  }
}
