/*
 * Serves the chat in which a person tells the Builder what a workflow should do. It keeps two
 * records side by side: messages, which can be cleared, and a growing list of events, from which
 * clients follow the work. A message adds to both and queues a job, whose state is read back from
 * its latest event. While that job is active, new messages and clearing are refused. The work
 * itself is not done here.
 */
import { z } from 'zod'
import { isActiveJob } from '../data/workflowBuilder.ts'
import type { Workflow } from '../data/workflows.ts'
import { conflict } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { positiveNumber, wholeNumber } from '../http/schemas.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

const protocol = z.strictObject({ protocol: z.literal('3').optional() })

/** The chat in which people say what a workflow should do. */
export function workflowBuilderRoutes({ signedIn }: Routes, { data, idempotent }: World) {
  const { workflowBuilder: builder, workflows } = data
  const CHAT = '/workflows/:id/builder'

  signedIn.post(CHAT, { query: protocol }, ({ param, user }) => ({
    chat: builder.record(workflows.open(param('id'), user)),
  }))

  const history = protocol.extend({ after_sequence: wholeNumber, limit: positiveNumber })
  signedIn.get(`${CHAT}/history`, { query: history }, ({ param, query, user }) => {
    const { messages } = builder.of(workflows.open(param('id'), user))
    // The sequence given is the last one the client has, so it is left out.
    const later = messages.filter(({ sequence }) => sequence > query.after_sequence)
    return { messages: later.slice(0, query.limit) }
  })

  const replay = protocol.extend({
    after_seq: wholeNumber,
    limit: positiveNumber,
    high_watermark: wholeNumber.optional(),
  })
  signedIn.get(`${CHAT}/events`, { query: replay }, ({ param, query, user }) => {
    const all = builder.of(workflows.open(param('id'), user)).events
    const { after_seq, high_watermark = all.length, limit } = query
    // The sequence number serves as an index, which holds as long as events are numbered from 1
    // without gaps. With five events, after_seq 2 and limit 2, the slice from 2 to 4 gives numbers
    // 3 and 4; next_seq is 4 and has_more is true.
    const events = all.slice(after_seq, Math.min(high_watermark, after_seq + limit))
    // An empty page returns the client's own position, so it can ask again from there.
    const next_seq = events.at(-1)?.seq ?? after_seq
    return { events, next_seq, has_more: next_seq < Math.min(high_watermark, all.length) }
  })

  const message = z.strictObject({
    idempotency_key: z.string().min(1),
    content: z.string().trim().min(1).max(16_000),
  })
  signedIn.post(`${CHAT}/messages`, { body: message, query: protocol }, ({ body, param, user }) => {
    const workflow = workflows.open(param('id'), user)
    // The checks stand inside, so a repeated request gets its first answer; outside, the job it
    // queued itself would make it a conflict.
    return idempotent.once(`${workflow.id} message`, body.idempotency_key, body, () => {
      if (workflow.status === 'archived') throw conflict('This workflow is archived')
      requireIdle(workflow)
      const said = builder.say(workflow, 'user', body.content)
      const job_id = newId()
      const asked = { message_id: said.id, text: said.content }
      // Both events carry the same job id, which ties the question to its job. The queued status
      // comes last, making the job active for requireIdle.
      builder.append(workflow, 'user_message', asked, job_id)
      builder.append(workflow, 'job_status', { status: 'queued' }, job_id)
      return { message_id: said.id, sequence: said.sequence, status: 'queued' }
    })
  })
  // Before the first job there is no last one, and the status is undefined.
  function requireIdle(workflow: Workflow) {
    if (isActiveJob(builder.lastJob(workflow)?.payload['status'])) {
      throw conflict('The Builder is still at work')
    }
  }

  signedIn.post(`${CHAT}/stop`, { query: protocol }, ({ param, user }) => {
    const workflow = workflows.open(param('id'), user)
    const job = builder.lastJob(workflow)
    const status = job?.payload['status'] ?? 'stopped'
    // A job that has ended, or a stop already asked for, is reported without a new event, so
    // pressing stop twice is harmless. With no job at all the answer is stopped.
    if (!isActiveJob(status) || status === 'stop_requested') return { status }
    builder.append(workflow, 'job_status', { status: 'stop_requested' }, job?.job_id)
    return { status: 'stop_requested' }
  })

  signedIn.post(`${CHAT}/clear`, { query: protocol }, ({ param, user }) => {
    const workflow = workflows.open(param('id'), user)
    requireIdle(workflow)
    // The messages go but the events stay, since clients count on their numbers. The event added
    // next tells those who follow them that the chat was cleared.
    builder.of(workflow).messages = []
    builder.append(workflow, 'chat_status', { cleared: true })
    return { chat: builder.record(workflow) }
  })
}
