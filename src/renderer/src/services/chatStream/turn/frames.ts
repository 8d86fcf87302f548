import { isRecord, textOf } from '@shared/json/records'
import { isDurable, type ChatStreamEvent } from '../events'
import { advanceOnChatStreamEvent, advancePastGap, COMMAND_FAILED } from '../protocol'
import type { ChatStreamStep, ChatTurnProtocolState } from '../protocolState'
import { carryOut } from './actions'
import {
  reportHealthyTransport,
  restartConnection,
  retryAdmission,
  tokenRefused,
} from './connection'
import {
  replayHelps,
  resetResyncBackoff,
  scheduleChatResync,
  scheduleLegacyWatchdog,
  watchProgress,
} from './repair'
import { knownTurn } from './state'
import type { TurnStep } from './step'

/** One message of the current connection; null when it is no event of the turn. */
export function received(step: TurnStep, event: ChatStreamEvent | null): void {
  const { turn, call } = step
  if (turn.awaitingReply) {
    turn.awaitingReply = false
    call('stopWaiting', 'probe')
  }
  if (!event) return
  const before = turn.protocolState
  handle(step, event)
  if (progressed(before, turn.protocolState)) watchProgress(step)
}

function progressed(before: ChatTurnProtocolState, after: ChatTurnProtocolState): boolean {
  const turnId = after.activeTurnId
  return (
    turnId !== null &&
    (turnId !== before.activeTurnId ||
      after.lastTurnSeqByTurnId.get(turnId) !== before.lastTurnSeqByTurnId.get(turnId) ||
      after.streamedAnswerText !== before.streamedAnswerText ||
      after.streamedThinkingText !== before.streamedThinkingText)
  )
}

function handle(step: TurnStep, event: ChatStreamEvent): void {
  const { turn, setup } = step
  const requestId = textOf(event.request_id)
  if (event.type === 'sync_required') return syncRequired(step, event)
  if (event.type === 'ack' && requestId !== undefined) {
    if (requestId === turn.authenticationRequestId) return authenticated(step, event)
    // An answer to a request that this stream no longer waits for.
    if (requestId !== setup.requestId) return
  }
  if (event.type === 'error' && recovered(step, event, requestId)) return
  follow(step, event.type === 'ack' ? ofFollowedTurn(step, event) : event)
  scheduleLegacyWatchdog(step)
}

/** The conversation may be at its next turn by now; the last events of this one still come. */
function ofFollowedTurn({ turn }: TurnStep, ack: ChatStreamEvent): ChatStreamEvent {
  const { activeTurnId } = turn.protocolState
  return activeTurnId ? { ...ack, turn_id: activeTurnId } : ack
}

function authenticated(step: TurnStep, { capabilities }: ChatStreamEvent): void {
  step.turn.authenticated = true
  step.turn.serverRecoversTurns =
    isRecord(capabilities) && capabilities.hollin_owned_chat_recovery === 1
  reportHealthyTransport(step)
  scheduleLegacyWatchdog(step)
}

function syncRequired(step: TurnStep, event: ChatStreamEvent): void {
  const known = knownTurn(step.turn)
  const concerned =
    known !== null &&
    event.channel === 'chat' &&
    event.conversation_id === known.conversationId &&
    event.turn_id === known.turnId
  if (concerned) scheduleChatResync(step)
}

/** Errors of the connection or of the admission that a new connection mends. */
function recovered(step: TurnStep, event: ChatStreamEvent, requestId?: string): boolean {
  const { turn, setup } = step
  if (isDurable(event)) return false
  const unavailable = event.code === 'hollin_unavailable' || event.retryable === true
  const admitted = turn.protocolState.activeTurnId !== null
  const ofTurn = requestId === setup.requestId
  const message = textOf(event.message)
  if (unavailable && (!ofTurn || admitted)) {
    restartConnection(step, 'transient-unavailability')
  } else if (requestId !== undefined && requestId === turn.authenticationRequestId) {
    tokenRefused(step, message ?? COMMAND_FAILED)
  } else if (ofTurn && (unavailable || event.code === 'command_outcome_unknown')) {
    retryAdmission(step, message ?? 'Loomwell could not confirm whether the message was sent.')
  } else {
    return false
  }
  return true
}

function follow(step: TurnStep, event: ChatStreamEvent): void {
  const { turn, setup } = step
  const next = advanceOnChatStreamEvent(turn.protocolState, event, setup)
  if (next.actions[0]?.kind !== 'request-replay') return apply(step, next)
  turn.protocolState = next.state
  if (replayHelps(step)) return
  // A live event may have overtaken a slow replay; what a replay brings comes in order.
  if (event.delivery === 'replay') {
    apply(step, advancePastGap(turn.protocolState, event, setup))
  } else {
    scheduleChatResync(step)
  }
}

function apply(step: TurnStep, { state, actions }: ChatStreamStep): void {
  const { turn } = step
  const before = turn.protocolState
  turn.protocolState = state
  // The turn went on after its error, which a later loss of the connection must not revive.
  if (progressed(before, state)) turn.streamError = null
  if (state.lastConversationSeq > before.lastConversationSeq) {
    turn.fruitlessReplays = 0
    resetResyncBackoff(step)
  }
  for (const action of actions) carryOut(step, action)
}
