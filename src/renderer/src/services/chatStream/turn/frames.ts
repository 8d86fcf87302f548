import { isRecord, textOf } from '@shared/json/records'
import { deliveryClassOf, metaFromChatStreamEvent, type ChatStreamEvent } from '../events'
import { advanceOnChatStreamEvent, advancePastGap } from '../protocol'
import type { ChatStreamStep, ChatTurnProtocolState } from '../protocolState'
import { carryOut } from './actions'
import { reportHealthyTransport, restartConnection, retryAdmission } from './connection'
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
  follow(step, event)
  scheduleLegacyWatchdog(step)
}

function authenticated(step: TurnStep, { capabilities }: ChatStreamEvent): void {
  step.turn.authenticated = true
  step.turn.hollinOwnsChatRecovery =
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
  if (deliveryClassOf(metaFromChatStreamEvent(event)) === 'durable') return false
  const unavailable = event.code === 'hollin_unavailable' || event.retryable === true
  const admitted = turn.protocolState.activeTurnId !== null
  const ofTurn = requestId === setup.requestId
  // A running turn outlives a token that is just being renewed.
  const refusedMeanwhile =
    admitted && turn.reconnectAttempt > 0 && requestId === turn.authenticationRequestId
  if ((unavailable && (!ofTurn || admitted)) || refusedMeanwhile) {
    restartConnection(step, 'transient-unavailability')
    return true
  }
  if (!ofTurn || !(unavailable || event.code === 'command_outcome_unknown')) return false
  const message = textOf(event.message)
  retryAdmission(step, message ?? 'Loomwell could not confirm whether the message was sent.')
  return true
}

function follow(step: TurnStep, event: ChatStreamEvent): void {
  const { turn, setup } = step
  const next = advanceOnChatStreamEvent(turn.protocolState, event, setup)
  if (next.actions[0]?.kind !== 'request-replay') return apply(step, event, next)
  turn.protocolState = next.state
  if (replayHelps(step)) return
  if (deliveryClassOf(metaFromChatStreamEvent(event)) === 'durable') {
    apply(step, event, advancePastGap(turn.protocolState, event, setup))
  } else {
    scheduleChatResync(step)
  }
}

function apply(step: TurnStep, event: ChatStreamEvent, { state, actions }: ChatStreamStep): void {
  const { turn } = step
  const advanced = state.lastConversationSeq > turn.protocolState.lastConversationSeq
  turn.protocolState = state
  if (advanced) {
    turn.fruitlessReplays = 0
    resetResyncBackoff(step)
    // The turn went on after its error, which a later loss of the connection must not revive.
    if (event.turn_id === state.activeTurnId) turn.streamError = null
  }
  for (const action of actions) carryOut(step, action)
}
