import { textOf } from '@shared/json/records'
import { addPiece, type AnswerText, NO_ANSWER, wholeText } from '@renderer/features/builder'
import type { StreamingText } from '@renderer/features/markdown'
import type {
  WorkflowBuilderEvent,
  WorkflowBuilderMessage,
} from '@renderer/services/loomwell/workflows/builderApi'

/** One of the Builder's answers, by what its events call it. */
interface Segment {
  readonly id: string
  readonly jobId: string | null
}

/** An answer that the messages do not have yet. */
interface ComingAnswer extends Segment {
  readonly pieces: AnswerText
  /** No more of it comes: it is stored, or its job ended before. */
  readonly end: 'stored' | 'broken' | null
}

/** What is known of the conversation about one workflow. */
export interface Conversation {
  readonly messages: readonly WorkflowBuilderMessage[]
  /** Of the newest answers among the messages, in their order. */
  readonly segments: readonly Segment[]
  /** What the Builder did, without its answers. */
  readonly work: readonly WorkflowBuilderEvent[]
  readonly coming: readonly ComingAnswer[]
  /** That of the newest job. */
  readonly jobStatus: string | null
}

export const EMPTY: Conversation = {
  messages: [],
  segments: [],
  work: [],
  coming: [],
  jobStatus: null,
}

const ACTIVE = ['queued', 'running', 'stop_requested']
export const isActiveStatus = (status: string | null): boolean =>
  status !== null && ACTIVE.includes(status)

/** Takes events in their order. */
export const addEvents = (
  conversation: Conversation,
  events: readonly WorkflowBuilderEvent[],
): Conversation => events.reduce(addEvent, conversation)

function addEvent(conversation: Conversation, event: WorkflowBuilderEvent): Conversation {
  const { payload, type } = event
  if (type === 'chat_status' && payload.cleared === true) return EMPTY
  if (type === 'assistant_chunk') {
    return { ...conversation, coming: addChunk(conversation.coming, event) }
  }
  if (type === 'assistant_segment') {
    return { ...conversation, coming: storeAnswer(conversation.coming, event) }
  }
  const next = { ...conversation, work: [...conversation.work, event] }
  if (type === 'user_message') {
    return withMessage(next, {
      id: textOf(payload.message_id) ?? String(event.seq),
      sequence: event.seq,
      role: 'user',
      content: textOf(payload.text) ?? '',
      created_at: event.at ?? '',
    })
  }
  if (type !== 'job_status') return next
  const jobStatus = textOf(payload.status) ?? null
  if (isActiveStatus(jobStatus)) return { ...next, jobStatus }
  const coming = next.coming.map((answer) => ({ ...answer, end: answer.end ?? 'broken' }))
  return { ...next, jobStatus, coming }
}

/** The person's own message is there before the deployment tells of it. */
export const withMessage = (
  conversation: Conversation,
  message: WorkflowBuilderMessage,
): Conversation =>
  conversation.messages.some(({ id }) => id === message.id)
    ? conversation
    : { ...conversation, messages: [...conversation.messages, message] }

/** Takes stored messages, which follow those before. What was said since they were asked for stays behind them. */
export function withHistory(
  conversation: Conversation,
  history: readonly WorkflowBuilderMessage[],
  before: readonly WorkflowBuilderMessage[],
): Conversation {
  const stored = new Set(history.map(({ id }) => id))
  const isOther = ({ id }: WorkflowBuilderMessage) => !stored.has(id)
  const known = new Set(before.map(({ id }) => id))
  const { coming, messages, segments } = conversation
  const answers = coming.filter(({ end }) => end === 'stored')
  return {
    ...conversation,
    messages: [
      ...before.filter(isOther),
      ...history,
      ...messages.filter((message) => isOther(message) && !known.has(message.id)),
    ],
    segments: [...segments, ...answers.map(({ id, jobId }) => ({ id, jobId }))],
    coming: coming.filter(({ end }) => end === null),
  }
}

function addChunk(
  coming: readonly ComingAnswer[],
  { job_id, payload }: WorkflowBuilderEvent,
): readonly ComingAnswer[] {
  const id = textOf(payload.segment_id) ?? ''
  const place = coming.findIndex((each) => each.id === id)
  const before = coming[place]
  if (before?.end) return coming
  const last = before?.pieces.pieces.at(-1)?.index ?? -1
  const pieces = addPiece(before?.pieces ?? NO_ANSWER, {
    index: typeof payload.index === 'number' ? payload.index : last + 1,
    text: textOf(payload.text) ?? '',
  })
  const answer = { id, jobId: job_id ?? null, pieces, end: null }
  return before ? coming.with(place, answer) : [...coming, answer]
}

/** Also one that never streamed: it is counted with the others. */
function storeAnswer(
  coming: readonly ComingAnswer[],
  { job_id, payload }: WorkflowBuilderEvent,
): readonly ComingAnswer[] {
  const id = textOf(payload.segment_id) ?? ''
  const place = coming.findIndex((each) => each.id === id)
  const before = coming[place] ?? { id, jobId: job_id ?? null, pieces: NO_ANSWER }
  const answer = { ...before, end: 'stored' as const }
  return place < 0 ? [...coming, answer] : coming.with(place, answer)
}

export type ConversationRow =
  | { readonly kind: 'request'; readonly key: string; readonly text: string }
  | {
      readonly kind: 'work'
      readonly key: string
      readonly events: readonly WorkflowBuilderEvent[]
    }
  | {
      readonly kind: 'answer'
      readonly key: string
      readonly text: string | StreamingText
      readonly isComing: boolean
    }

/** What the Builder did, by its jobs in their order. */
function jobsOf(work: readonly WorkflowBuilderEvent[]) {
  const jobs = new Map<string, WorkflowBuilderEvent[]>()
  for (const event of work) {
    if (event.job_id) jobs.set(event.job_id, [...(jobs.get(event.job_id) ?? []), event])
  }
  return jobs
}

/**
 * The messages with the work of each job above its first answer. An answer keeps its key when it comes to be a
 * stored message, so that nothing is drawn anew.
 */
export function messageRows({
  messages,
  segments,
  work,
}: Pick<Conversation, 'messages' | 'segments' | 'work'>): readonly ConversationRow[] {
  const jobs = jobsOf(work)
  const jobsOfRequests = new Map(
    work
      .filter(({ type }) => type === 'user_message')
      .map(({ job_id, payload }) => [payload.message_id, job_id]),
  )
  const answers = messages.filter(({ role }) => role === 'builder')
  const rows: ConversationRow[] = []
  let job: string | null | undefined

  /** Each job shows once. */
  function addWork(jobId: string | null | undefined) {
    const events = jobs.get(jobId ?? '')?.filter(({ type }) => type !== 'user_message')
    if (!jobId || !events?.length) return
    jobs.delete(jobId)
    rows.push({ kind: 'work', key: jobId, events })
  }
  for (const message of messages) {
    const { content, id, role } = message
    if (role === 'user') {
      // It may have ended without an answer.
      addWork(job)
      job = jobsOfRequests.get(id)
      rows.push({ kind: 'request', key: id, text: content })
    } else {
      // Both lists end with the newest answer, wherever they begin.
      const segment = segments.at(answers.indexOf(message) - answers.length)
      addWork(job ?? segment?.jobId)
      const key = answerKey(segment?.id ?? id)
      rows.push({ kind: 'answer', key, text: content, isComing: false })
    }
  }
  addWork(work.findLast(({ job_id }) => job_id)?.job_id)
  return rows
}

const answerKey = (segmentId: string) => `answer ${segmentId}`

export const comingRows = (coming: Conversation['coming']): readonly ConversationRow[] =>
  coming
    .filter(({ pieces }) => wholeText(pieces) !== '')
    .map(({ end, id, pieces }) => ({
      kind: 'answer',
      key: answerKey(id),
      text: end ? wholeText(pieces) : pieces.text,
      isComing: true,
    }))
