/*
 * Turns one chat event that passed the numbering into the next turn state and at most one effect
 * for the caller to carry out. The event's type selects a rule, which steps either from `state`,
 * so that the event counts, or from `before`, so that it does not. Rules copy the state instead of
 * changing it, which keeps `before` intact. The answer, the thinking and the preview position grow
 * from event to event until an attempt reset empties them and, if durable, moves the mark that
 * later previews are measured against.
 */
import { safeInteger, textOfLength } from '@shared/json/checks'
import { isRecord, textOf } from '@shared/json/records'
import { overlapLength } from '@shared/text/overlap'
import { utf8Length } from '@shared/text/utf8'
import { isRecoverableDelegationFailure } from './chatFailure'
import { chatStreamActivity, CITATION_REPAIR_ACTIVITY } from './activity'
import { isChatConversation } from './conversation'
import {
  approvalEventMeta,
  type ChatStreamEvent,
  type ChatStreamEventMeta,
  type DeliveryClass,
} from './events'
import { continueText, NO_TEXT } from './locatedText'
import {
  chatStep,
  type ChatStreamStep,
  type ChatTurnProtocolState,
  type TitledConversation,
} from './protocolState'

export interface ChatEventPayload {
  /** The state before the event. A refusal returns to it, so that the event does not count either. */
  before: ChatTurnProtocolState
  /** The state with the event counted. */
  state: ChatTurnProtocolState
  event: ChatStreamEvent
  meta: ChatStreamEventMeta
  /**
   * Differs from `meta.delivery`: a replayed event is 'durable' here, and only the meta tells that
   * it is a replay.
   */
  delivery: DeliveryClass
}

type PayloadRule = (payload: ChatEventPayload) => ChatStreamStep

/**
 * Drops the event for good, whereas askAgain also leaves it uncounted but requests a replay to
 * fill in what is missing.
 */
const refuse = ({ before }: ChatEventPayload, reason: string) =>
  chatStep(before, { kind: 'drop', reason })
const askAgain = ({ before }: ChatEventPayload, reason: string) =>
  chatStep(before, { kind: 'request-replay', reason })

const isLocationId = textOfLength(1, 128)
const isOffset = safeInteger()
const isAttempt = safeInteger(1)

/** Located texts are exact, so they must belong to the turn and conversation that are followed. */
const isFollowed = ({ before, meta }: ChatEventPayload) =>
  meta.turnId !== null &&
  (!before.activeTurnId || before.activeTurnId === meta.turnId) &&
  (!before.currentConversationId || before.currentConversationId === meta.conversationId)

/**
 * Only transient deltas need care here: one with a preview id is placed by its byte offset, one
 * without is compared with the end of the held text.
 */
function answerDelta(payload: ChatEventPayload): ChatStreamStep {
  const { state, event, delivery } = payload
  const delta = textOf(event.delta)
  if (delta === undefined) return chatStep(state)
  if (delivery !== 'transient') return appendAnswer(payload, delta)
  if ('preview_id' in event) return livePreview(payload, delta)
  // With no offset to go by, a repeat shows only at the end: after 'Good day', a delta ' day' is
  // dropped. The empty delta is let through first because every text ends with it.
  if (delta && state.streamedAnswerText.endsWith(delta)) {
    return refuse(payload, 'duplicate_live_delta')
  }
  const appended = appendAnswer(payload, delta)
  // Marks that the text grew by a delta without a location; an applied live preview clears the
  // mark.
  return { ...appended, state: { ...appended.state, pendingTransientAnswerDelta: true } }
}

function olderAnswerDelta(payload: ChatEventPayload): ChatStreamStep {
  const delta = textOf(payload.event.delta)
  return delta === undefined ? chatStep(payload.state) : appendAnswer(payload, delta)
}

/** A replay may repeat what was already streamed. */
function appendAnswer({ state, meta }: ChatEventPayload, delta: string): ChatStreamStep {
  const held = state.streamedAnswerText
  // With 'Hello wor' held, a replayed 'world' overlaps by 3 characters and adds 'ld'. Live deltas
  // are appended whole.
  const added = meta.delivery === 'replay' ? delta.slice(overlapLength(held, delta)) : delta
  if (!added) return chatStep(state)
  return chatStep(
    { ...state, streamedAnswerText: held + added },
    { kind: 'emit-delta', delta: added, meta },
  )
}

/**
 * Keyed by the failures that continueText returns, so a result can be looked up directly.
 */
const PREVIEW_REFUSALS = {
  gap: 'live_preview_gap',
  changed: 'live_preview_changed',
  utf8: 'live_preview_utf8_gap',
}

function livePreview(payload: ChatEventPayload, delta: string): ChatStreamStep {
  const { state, event, meta } = payload
  const { preview_id: id, preview_offset: offset, preview_after_seq: afterSeq } = event
  if (!isLocationId(id) || !isOffset(offset) || !isOffset(afterSeq) || !isFollowed(payload)) {
    return refuse(payload, 'invalid_live_preview')
  }
  // A preview based on a point before the last durable reset belongs to a discarded attempt. After
  // a reset at 40, one that follows 39 is refused and one that follows 40 is taken.
  if (afterSeq < state.livePreviewResetSeq) return refuse(payload, 'stale_live_preview_attempt')
  // One preview is followed at a time, and the offsets of another cannot be joined to it.
  if (state.livePreviewId && state.livePreviewId !== id) {
    return askAgain(payload, PREVIEW_REFUSALS.gap)
  }
  const { streamedAnswerText: text, livePreviewByteLength: byteLength } = state
  // Offsets count UTF-8 bytes, not characters. With 'Grüß' held as 6 bytes, the piece 'ße' at
  // offset 4 repeats 2 bytes, adds 'e' and brings the length to 7.
  const next = continueText({ text, byteLength }, offset, delta)
  if (typeof next === 'string') return askAgain(payload, PREVIEW_REFUSALS[next])
  const applied = {
    ...state,
    livePreviewId: id,
    livePreviewByteLength: next.byteLength,
    streamedAnswerText: text + next.added,
    pendingTransientAnswerDelta: false,
  }
  // A piece that was held already still counts, but there is nothing to tell.
  return next.added
    ? chatStep(applied, { kind: 'emit-delta', delta: next.added, meta })
    : chatStep(applied)
}

function thinkingDelta(payload: ChatEventPayload): ChatStreamStep {
  const { state, event, delivery } = payload
  const delta = textOf(event.delta)
  if (delta === undefined) return chatStep(state)
  if (event.reasoning_phase != null) return reasoningPhase(payload, delta)
  // The exact flag is honoured on durable events only; other deltas without a phase are searched
  // for repetition.
  const exact = delivery === 'durable' && event.reasoning_exact === 1
  const added = exact ? delta : newThinking(state.streamedThinkingText, delta)
  return appendThinking(payload, state, added)
}

/**
 * Takes the state apart from the payload because reasoningPhase passes one with its phases already
 * updated, which must be kept even when nothing is added.
 */
function appendThinking(
  { meta }: ChatEventPayload,
  state: ChatTurnProtocolState,
  added: string,
): ChatStreamStep {
  if (!added) return chatStep(state)
  const streamedThinkingText = state.streamedThinkingText + added
  return chatStep(
    { ...state, streamedThinkingText },
    { kind: 'emit-thinking-delta', delta: added, meta },
  )
}

/** Older deployments repeat the end of the reasoning before what is new. */
function newThinking(held: string, delta: string): string {
  // After 'I check the', the delta ' the list' overlaps by 3 and adds ' list'. Without an overlap
  // the untrimmed delta is returned, so the space between words survives.
  const trimmed = delta.trimStart()
  const overlap = overlapLength(held.trimEnd(), trimmed)
  return overlap ? trimmed.slice(overlap) : delta
}

const PHASE_REFUSALS = {
  gap: 'reasoning_phase_gap',
  changed: 'reasoning_phase_changed',
  utf8: 'reasoning_phase_utf8',
}

function reasoningPhase(payload: ChatEventPayload, delta: string): ChatStreamStep {
  const { state, event, meta, delivery } = payload
  const { reasoning_phase: phase, reasoning_offset: offset, preview_after_seq: afterSeq } = event
  const durable = delivery === 'durable'
  // Stricter than the delivery class, which calls any negative live number transient.
  const sequenced = durable || (delivery === 'transient' && meta.conversationSeq === -1)
  if (!isLocationId(phase) || !isOffset(offset) || !sequenced || !isFollowed(payload)) {
    return refuse(payload, 'invalid_reasoning_phase')
  }
  // Durable events skip this test, as their place is given by the numbering.
  if (!durable && !(typeof afterSeq === 'number' && afterSeq >= state.livePreviewResetSeq)) {
    return refuse(payload, 'stale_reasoning_phase')
  }
  const held = state.reasoningPhases.get(phase) ?? NO_TEXT
  // A durable event must bring the phase whole: from offset 0 and no shorter than what is held.
  // With 10 bytes held, 12 matching bytes add the last 2, while 8 bytes count as a gap and lead to
  // a replay.
  const whole = offset === 0 && utf8Length(delta) >= held.byteLength
  const next = durable && !whole ? 'gap' : continueText(held, offset, delta)
  if (typeof next === 'string') return askAgain(payload, PHASE_REFUSALS[next])
  const grown = { text: held.text + next.added, byteLength: next.byteLength }
  // A copy, because the state before the event shares the old map.
  const reasoningPhases = new Map(state.reasoningPhases).set(phase, grown)
  return appendThinking(payload, { ...state, reasoningPhases }, next.added)
}

function attemptReset({ state, event, meta, delivery }: ChatEventPayload): ChatStreamStep {
  const message =
    event.reason === 'guard_correction'
      ? 'Revising answer…'
      : (textOf(event.message) ?? 'Retrying the assistant response...')
  // Only a numbered, durable reset moves the mark; any other empties the texts and leaves it where
  // it was.
  const livePreviewResetSeq =
    delivery === 'durable' && meta.conversationSeq !== null
      ? meta.conversationSeq
      : state.livePreviewResetSeq
  return chatStep(
    {
      ...state,
      streamedAnswerText: '',
      streamedThinkingText: '',
      livePreviewId: null,
      livePreviewByteLength: 0,
      livePreviewResetSeq,
    },
    {
      kind: 'emit-attempt-reset',
      message,
      meta,
      ...(isAttempt(event.attempt) && { attempt: event.attempt }),
    },
  )
}

/**
 * Reports the error without settling the turn, which is left to `ended`. A recoverable delegation
 * failure is passed over in silence.
 */
function failed({ state, event, meta }: ChatEventPayload): ChatStreamStep {
  const message = textOf(event.message)
  if (message === undefined || isRecoverableDelegationFailure(event)) return chatStep(state)
  return chatStep(state, { kind: 'emit-error', message, meta })
}

function warned({ state, event, meta }: ChatEventPayload): ChatStreamStep {
  const message = textOf(event.message)
  if (message === undefined) return chatStep(state)
  const { turns_remaining: turns } = event
  const turnsRemaining = typeof turns === 'number' ? turns : null
  return chatStep(state, { kind: 'emit-warning', warning: { message, turnsRemaining }, meta })
}

function approval({ state, event, meta }: ChatEventPayload): ChatStreamStep {
  const proposalId = textOf(event.proposal_id)?.trim()
  if (!proposalId) return chatStep(state)
  // Requests and decisions share one effect; the approval state in the meta, present if
  // recognised, tells them apart.
  const known = approvalEventMeta(event, meta)
  return chatStep(state, { kind: 'emit-approval-requested', proposalId, meta: known })
}

function activity({ state, event, meta }: ChatEventPayload): ChatStreamStep {
  const message = textOf(event.message)
  if (message === undefined) return chatStep(state)
  return chatStep(state, {
    kind: 'emit-activity',
    activity: chatStreamActivity(event, message),
    meta,
  })
}

function validating({ state, event, meta }: ChatEventPayload): ChatStreamStep {
  if (event.phase !== 'citation_repair') return chatStep(state)
  return chatStep(state, { kind: 'emit-activity', activity: CITATION_REPAIR_ACTIVITY, meta })
}

const isTitled = (value: unknown): value is TitledConversation =>
  isRecord(value) && typeof value.id === 'string'

function titled({ state, event, meta }: ChatEventPayload): ChatStreamStep {
  const { conversation } = event
  if (!isTitled(conversation)) return chatStep(state)
  // The id is adopted because isFollowed compares later events with it and `ended` needs it to
  // fetch the conversation.
  return chatStep(
    { ...state, currentConversationId: conversation.id },
    { kind: 'emit-title', conversation, meta },
  )
}

/**
 * Settles the turn in one of three ways: with the conversation the event carries, by fetching the
 * known one, or by rejecting when there is no id to fetch by.
 */
function ended({ state, event }: ChatEventPayload): ChatStreamStep {
  const settled = { ...state, turnSettled: true }
  const { conversation } = event
  if (isChatConversation(conversation)) {
    return chatStep(settled, { kind: 'resolve-with', conversation })
  }
  if (!state.currentConversationId) {
    const message = 'Chat WebSocket closed before a final conversation was returned.'
    return chatStep(settled, { kind: 'reject', message })
  }
  return chatStep(settled, {
    kind: 'resolve-by-fetch',
    terminalStatus: event.type === 'cancelled' ? 'cancelled' : (textOf(event.status) ?? null),
    assistantMessageId: textOf(event.assistant_message_id) ?? null,
  })
}

const waiting =
  (reason: 'subagent' | 'local_operation'): PayloadRule =>
  ({ state, meta }) =>
    chatStep(state, { kind: 'emit-waiting', meta, reason })

const RULES: ReadonlyMap<unknown, PayloadRule> = new Map<unknown, PayloadRule>([
  ['answer_delta', answerDelta],
  ['delta', olderAnswerDelta],
  ['attempt_reset', attemptReset],
  ['delegation_wait', waiting('subagent')],
  ['local_operation_wait', waiting('local_operation')],
  ['error', failed],
  ['thinking_delta', thinkingDelta],
  ['response_validation', validating],
  ['thinking_status', warned],
  ['warning', warned],
  ['approval_requested', approval],
  ['approval_decision', approval],
  ['activity', activity],
  ['tool_call', activity],
  ['title', titled],
  ['done', ended],
  ['cancelled', ended],
])

/** What an event that passed the numbering does to the streamed texts, and what it tells. */
export function reduceChatEventPayload(payload: ChatEventPayload): ChatStreamStep {
  // An event of an unknown type still counts but has no effect, so it leaves no hole in the
  // numbering.
  return RULES.get(payload.event.type)?.(payload) ?? chatStep(payload.state)
}
