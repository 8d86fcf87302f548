import { integer } from '@shared/json/checks'
import { isRecord, parseJson, textOf, type JsonRecord } from '@shared/json/records'

/** One inbound frame: the payload of a chat event with its envelope's members laid over it. */
export type ChatStreamEvent = JsonRecord

type ChatStreamDelivery = 'live' | 'replay'

const APPROVAL_STATES = [
  'pending_human',
  'pending_auto_review',
  'executing',
  'blocked',
  'denied',
  'expired',
  'failed',
  'stale_revision',
  'execution_uncertain',
  'succeeded',
] as const

/** Where a change that an agent proposed in a chat stands. */
export type ChatApprovalState = (typeof APPROVAL_STATES)[number]

export interface ChatStreamEventMeta {
  eventId: string | null
  conversationId: string | null
  turnId: string | null
  conversationSeq: number | null
  turnSeq: number | null
  delivery: ChatStreamDelivery | null
  /** Whether an admitted message became a turn of its own or steers the running one. */
  disposition?: 'turn' | 'steer'
  /** When the server admitted the command. */
  acceptedAt?: string
  commandId?: string
  /** Only on approval events. */
  approvalState?: ChatApprovalState
}

/**
 * - durable: numbered, applied exactly once and sent again on request
 * - transient: a live preview, applied at once and never counted
 * - unsequenced: everything outside the numbering, such as acknowledgements and titles
 */
export type DeliveryClass = 'durable' | 'transient' | 'unsequenced'

export const parseWebSocketMessage = (data: unknown): unknown =>
  typeof data === 'string' ? parseJson(data) : undefined

const deliveryOf = (value: unknown): ChatStreamDelivery | null =>
  value === 'live' || value === 'replay' ? value : null

export function normalizeChatStreamEvent(frame: unknown): ChatStreamEvent | null {
  if (!isRecord(frame)) return null
  if (frame.type === 'done' || frame.type === 'cancelled') return null
  if (frame.type !== 'chat.event') return frame
  const { payload, event_type: type, event_id, conversation_id, turn_id } = frame
  if (!isRecord(payload) || typeof type !== 'string') return null
  if (!textOf(conversation_id) || !textOf(turn_id)) return null
  if (type === 'title') return { type, conversation_id, turn_id, ...payload }

  const { conversation_seq, turn_seq } = frame
  const delivery = deliveryOf(frame.delivery)
  const complete = textOf(event_id) && integer(conversation_seq) && integer(turn_seq) && delivery
  if (!complete) return null
  const envelope = {
    type,
    event_id,
    conversation_id,
    turn_id,
    conversation_seq,
    turn_seq,
    delivery,
  }
  return { ...payload, ...entityTypeOf(type, payload), ...envelope }
}

/** A changed file names its own kind under the key that the envelope's type takes. */
function entityTypeOf(type: string, payload: JsonRecord): JsonRecord {
  const hidden =
    type === 'activity' &&
    payload.activity === 'file_change' &&
    typeof payload.type === 'string' &&
    !payload.entity_type
  return hidden ? { entity_type: payload.type } : {}
}

const numberOrNull = (value: unknown) => (typeof value === 'number' ? value : null)

export function metaFromChatStreamEvent(event: ChatStreamEvent): ChatStreamEventMeta {
  const { disposition, accepted_at: acceptedAt, command_id: commandId } = event
  return {
    eventId: textOf(event.event_id) ?? null,
    conversationId: textOf(event.conversation_id) ?? null,
    turnId: textOf(event.turn_id) ?? null,
    conversationSeq: numberOrNull(event.conversation_seq),
    turnSeq: numberOrNull(event.turn_seq),
    delivery: deliveryOf(event.delivery),
    ...((disposition === 'turn' || disposition === 'steer') && { disposition }),
    ...(typeof acceptedAt === 'string' && { acceptedAt }),
    ...(typeof commandId === 'string' && { commandId }),
  }
}

export function deliveryClassOf(meta: ChatStreamEventMeta): DeliveryClass {
  if (!meta.delivery) return 'unsequenced'
  return meta.delivery === 'live' && (meta.conversationSeq ?? 0) < 0 ? 'transient' : 'durable'
}

/** Part of the numbering: it counts, and a replay brings it again. */
export const isDurable = (event: ChatStreamEvent): boolean =>
  deliveryClassOf(metaFromChatStreamEvent(event)) === 'durable'

export function approvalEventMeta(
  event: ChatStreamEvent,
  meta: ChatStreamEventMeta,
): ChatStreamEventMeta {
  const approvalState = APPROVAL_STATES.find((state) => state === event.state)
  return approvalState ? { ...meta, approvalState } : meta
}
