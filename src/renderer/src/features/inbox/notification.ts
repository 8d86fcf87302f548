import { filledText, having, safeInteger, text } from '@shared/json/checks'
import { isRecord, type JsonRecord, recordOf, textOf } from '@shared/json/records'
import { safeMeetingLink } from '@shared/text/meetingLink'

/** A step of a workflow run that asks for a person's answer. */
export interface ReviewTarget {
  runId: string
  /** Without them the run says which step waits now. */
  nodeId?: string
  waitSeq?: number
  /** The run's state when the notice was sent. */
  noticeGeneration?: number
}

/** What a workflow run has to say. */
interface RunNotice {
  id: string
  title: string
  /** Only deployments that trigger workflows by the newer protocol can open it. */
  isTrigger: boolean
  review: ReviewTarget | null
  hasResult: boolean
}

export interface InboxNotification {
  id: string
  createdAt: string
  /** Null while it is unread. */
  readAt: string | null
  isRetracted: boolean
  isPriority: boolean
  origin: 'person' | 'workflow' | 'calendar' | 'schedule'
  /** Of the workflow or the schedule; may be empty. */
  title: string
  sender: { id: string; name: string }
  /** Markdown. */
  body: string
  conversationId: string | null
  documentPath: string | null
  run: RunNotice | null
  meeting: { joinUrl: string | null } | null
}

const hasIdentity = having({ id: filledText, created_at: text })
const isCounted = safeInteger(1)

const ORIGINS: Readonly<Record<string, InboxNotification['origin']>> = {
  workflow: 'workflow',
  workflow_result: 'workflow',
  workflow_trigger: 'workflow',
  calendar: 'calendar',
  schedule: 'schedule',
}

/** Null for what is no notification. */
export function parseNotification(value: unknown): InboxNotification | null {
  if (!isRecord(value) || !hasIdentity(value)) return null
  const given: JsonRecord = value
  const sender = recordOf(given.sender)
  const details = recordOf(given.origin_ref)
  const origin = ORIGINS[textOf(given.origin) ?? ''] ?? 'person'
  return {
    id: value.id,
    createdAt: value.created_at,
    readAt: textOf(given.read_at) || null,
    isRetracted: given.status === 'retracted',
    isPriority: given.priority === 'high',
    origin,
    title: textOf(details.title)?.trim() ?? '',
    sender: { id: textOf(sender.id) ?? '', name: textOf(sender.full_name) ?? '' },
    body: textOf(given.body) ?? '',
    conversationId: textOf(given.conversation_id) || null,
    documentPath: textOf(given.document_path) || null,
    run: origin === 'workflow' ? runOf(details, given.origin === 'workflow_trigger') : null,
    meeting:
      origin === 'calendar' && 'event_id' in details
        ? { joinUrl: safeMeetingLink(details.join_url) }
        : null,
  }
}

function runOf(details: JsonRecord, isTrigger: boolean): RunNotice | null {
  const id = textOf(details.workflow_run_id)
  if (!id) return null
  return {
    id,
    title: textOf(details.title)?.trim() ?? '',
    isTrigger,
    review: details.review_available === true ? reviewOf(id, details) : null,
    hasResult: !isTrigger && details.result_available === true,
  }
}

function reviewOf(runId: string, details: JsonRecord): ReviewTarget {
  const { review_node_id, review_wait_seq, state_generation } = details
  const nodeId = textOf(review_node_id)
  if (!nodeId) return { runId }
  return {
    runId,
    nodeId,
    waitSeq: isCounted(review_wait_seq) ? review_wait_seq : undefined,
    noticeGeneration: isCounted(state_generation) ? state_generation : undefined,
  }
}

/** Whether the inbox itself shows what the run has to say. */
export const isResultNotice = ({ run }: InboxNotification): boolean =>
  run !== null && (run.review !== null || run.hasResult)
