/*
 * Decides for each chat event whether it is applied, dropped or answered with a replay request.
 * Durable events carry a conversation number and a turn number and must be next in both; transient
 * ones are shown without being counted in the turn. An event that passes goes on to the payload
 * reducer, which gets the state from before and the counted one. States are copied, not changed,
 * so the caller has to carry the returned state into the next call. When a replay does not close a
 * gap, advancePastGap moves the numbering on.
 */
import { textOf } from '@shared/json/records'
import {
  deliveryClassOf,
  metaFromChatStreamEvent,
  type ChatStreamEvent,
  type ChatStreamEventMeta,
} from './events'
import { reduceChatEventPayload } from './payload'
import {
  chatStep,
  type ChatStreamAction,
  type ChatStreamStep,
  type ChatTurnProtocolState,
} from './protocolState'

export interface ChatStreamOrigin {
  /** The conversation that the stream was started with; null for a new one. */
  originalConversationId: string | null
}

type NumberedMeta = ChatStreamEventMeta & {
  conversationId: string
  turnId: string
  conversationSeq: number
  turnSeq: number
}

export const COMMAND_FAILED = 'Chat stream command failed.'

const drop = (reason: string): ChatStreamAction => ({ kind: 'drop', reason })

/** Decides what one event changes: it is applied, dropped, or answered with a request for a replay. */
export function advanceOnChatStreamEvent(
  before: ChatTurnProtocolState,
  event: ChatStreamEvent,
  origin: ChatStreamOrigin,
): ChatStreamStep {
  const meta = metaFromChatStreamEvent(event)
  const delivery = deliveryClassOf(meta)
  if (delivery === 'transient' && before.turnSettled) {
    return chatStep(before, drop('turn_settled_live_delta'))
  }
  if (event.type === 'ack') return acknowledge(before, meta)
  // An error outside the durable numbering reports a failed command and ends here; a durable one
  // is counted and reduced like other events.
  if (event.type === 'error' && delivery !== 'durable') {
    const message = textOf(event.message) ?? COMMAND_FAILED
    return chatStep(before, { kind: 'stream-error', message })
  }

  const counted =
    delivery === 'durable' ? countDurable(before, meta, origin) : chatStep(follow(before, meta))
  // An action at this point is a drop or a replay request, so the payload must not be applied. The
  // state may still hold a newly learned base.
  if (counted.actions.length > 0) return counted
  if (before.activeTurnId && meta.turnId && meta.turnId !== before.activeTurnId) {
    // A durable event of another turn uses up a conversation number. Without keeping it, the next
    // event of the active turn would look like a gap.
    return chatStep(delivery === 'durable' ? counted.state : before, drop('mismatched_turn'))
  }
  return reduceChatEventPayload({ before, state: counted.state, event, meta, delivery })
}

/**
 * Applies a durable event that a replay brought again but did not make fit: what is missing before it
 * will not come, so the numbering goes on from here and the final conversation corrects the text.
 */
export function advancePastGap(
  before: ChatTurnProtocolState,
  event: ChatStreamEvent,
  origin: ChatStreamOrigin,
): ChatStreamStep {
  const meta = metaFromChatStreamEvent(event)
  if (!isNumbered(meta)) return advanceOnChatStreamEvent(before, event, origin)
  // Standing one below the event in both numberings makes it next: for 57/2 the state becomes
  // 56/1.
  const adopted = numbered(before, meta, meta.conversationSeq - 1, meta.turnSeq - 1)
  const next = advanceOnChatStreamEvent(adopted, event, origin)
  if (next.actions.every((action) => action.kind !== 'request-replay')) return next
  // The payload itself asked for a replay again. Its numbers are counted on the old state, so the
  // text stays and the following event fits.
  return chatStep(numbered(before, meta, meta.conversationSeq, meta.turnSeq), drop('unreconciled'))
}

function acknowledge(state: ChatTurnProtocolState, meta: ChatStreamEventMeta): ChatStreamStep {
  const known = {
    ...state,
    currentConversationId: meta.conversationId ?? state.currentConversationId,
    activeTurnId: meta.turnId || state.activeTurnId,
  }
  return chatStep(known, { kind: 'connected' }, { kind: 'ack', meta })
}

function isNumbered(meta: ChatStreamEventMeta): meta is NumberedMeta {
  const { conversationId, turnId, conversationSeq, turnSeq } = meta
  // The numbers are compared with null because 0 is a number too, while an empty id counts as
  // absent.
  return Boolean(conversationId && turnId) && conversationSeq !== null && turnSeq !== null
}

function numbered(
  state: ChatTurnProtocolState,
  { turnId }: NumberedMeta,
  conversationSeq: number,
  turnSeq: number,
): ChatTurnProtocolState {
  // The map is copied so that earlier states keep their counts. Counting an event of the active
  // turn clears the pending live delta; events of other turns leave it pending.
  return {
    ...state,
    lastConversationSeq: conversationSeq,
    lastTurnSeqByTurnId: new Map(state.lastTurnSeqByTurnId).set(turnId, turnSeq),
    pendingTransientAnswerDelta: state.pendingTransientAnswerDelta && turnId !== state.activeTurnId,
  }
}

const lastTurnSeq = (state: ChatTurnProtocolState, turnId: string) =>
  state.lastTurnSeqByTurnId.get(turnId) ?? 0

/** Counts an event that is next in both numberings; without actions it may be applied. */
function countDurable(
  before: ChatTurnProtocolState,
  meta: ChatStreamEventMeta,
  origin: ChatStreamOrigin,
): ChatStreamStep {
  if (!isNumbered(meta)) return chatStep(before, drop('incomplete_chat_event_meta'))
  const { conversationId, turnId, conversationSeq, turnSeq } = meta
  if (before.currentConversationId && before.currentConversationId !== conversationId) {
    return chatStep(before, drop('mismatched_conversation'))
  }
  // Once a base is adopted the event is next in the conversation, so passTwin changes nothing. The
  // results below return this state, not `before`, so that the base outlives a replay request.
  const state = passTwin(adoptBase(before, meta, origin), meta)
  if (conversationSeq <= state.lastConversationSeq) {
    return chatStep(state, drop('duplicate_conversation_seq'))
  }
  if (conversationSeq > state.lastConversationSeq + 1) {
    return chatStep(state, { kind: 'request-replay', reason: 'conversation_seq_gap' })
  }
  const last = lastTurnSeq(state, turnId)
  if (turnSeq <= last) return chatStep(state, drop('duplicate_turn_seq'))
  if (turnSeq > last + 1) return chatStep(state, { kind: 'request-replay', reason: 'turn_seq_gap' })
  return chatStep({
    ...numbered(state, meta, conversationSeq, turnSeq),
    currentConversationId: conversationId,
  })
}

/** A turn added to a conversation learns from its first event where the conversation's numbering stands. */
function adoptBase(
  state: ChatTurnProtocolState,
  meta: NumberedMeta,
  { originalConversationId }: ChatStreamOrigin,
): ChatTurnProtocolState {
  const { turnId, conversationSeq, turnSeq } = meta
  // Zero means that nothing has been counted yet. A new conversation has no original id and starts
  // at 1, so it has no base to learn.
  const unknownBase = originalConversationId && state.lastConversationSeq === 0
  if (!unknownBase || turnId !== state.activeTurnId || conversationSeq <= 1) return state
  // A pending live delta accounts for the skipped turn events: 57/2 gives 56/1 and can be applied.
  if (state.pendingTransientAnswerDelta && turnSeq > 1) {
    return numbered(state, meta, conversationSeq - 1, turnSeq - 1)
  }
  // The turn count stays, so an absent beginning still shows as a turn gap.
  return { ...state, lastConversationSeq: conversationSeq - 1 }
}

/** A live delta already shown has a durable form of its own; it is the pair that this event skips. */
function passTwin(state: ChatTurnProtocolState, meta: NumberedMeta): ChatTurnProtocolState {
  const { turnId, conversationSeq, turnSeq } = meta
  // Both numberings must skip exactly one: with 7/3 counted, 9/5 qualifies and 9/4 does not.
  const skipsOne =
    state.pendingTransientAnswerDelta &&
    turnId === state.activeTurnId &&
    conversationSeq === state.lastConversationSeq + 2 &&
    turnSeq === lastTurnSeq(state, turnId) + 2
  // Counting the skipped pair also clears the pending mark, so one live delta excuses one pair.
  return skipsOne ? numbered(state, meta, conversationSeq - 1, turnSeq - 1) : state
}

/**
 * The maximum keeps a late or unnumbered event from lowering the count; turn numbers are left
 * alone.
 */
function follow(state: ChatTurnProtocolState, meta: ChatStreamEventMeta): ChatTurnProtocolState {
  return {
    ...state,
    currentConversationId: meta.conversationId ?? state.currentConversationId,
    lastConversationSeq: Math.max(state.lastConversationSeq, meta.conversationSeq ?? 0),
  }
}
