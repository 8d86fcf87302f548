import type { ChatConversation } from '../../loomwell/chatConversation'
import { chatStreamBackoffMs } from '../../sockets/waits'
import { runsTurn } from '../conversation'
import { RESTART_CLOSE_CODES } from '../frames'
import { ChatTransportError, UNCONFIRMED } from '../transportFailure'
import { rejectWithError, resolveWithConversation } from './settlement'
import { isFinished, knownTurn, type TurnInput } from './state'
import type { TurnStep } from './step'

const HANDSHAKE_MS = 10_000
const GIVE_UP_AFTER_MS = 600_000
const MAX_RECONNECTS_OF_UNKNOWN_TURN = 8

export function connect({ turn, call }: TurnStep): void {
  turn.connected = false
  turn.authenticated = false
  turn.streamAcknowledged = false
  turn.triesNewToken = false
  call('connect')
  call('wait', 'handshake', HANDSHAKE_MS)
}

/** The turn command follows at once; a turn that the server has named is resumed, never sent again. */
export function opened(step: TurnStep, authenticationRequestId: string): void {
  step.turn.connected = true
  step.turn.authenticationRequestId = authenticationRequestId
  step.call('authenticate', authenticationRequestId)
  if (knownTurn(step.turn)) subscribe(step)
  else step.call('sendTurnCommand')
}

/** Asks for every event after the last one applied. */
export function subscribe({ turn, setup, now, call }: TurnStep): void {
  turn.replayRequestedAt = now
  call('send', {
    type: 'subscribe_conversation',
    request_id: setup.requestId,
    conversation_id: turn.protocolState.currentConversationId,
    after_conversation_seq: turn.protocolState.lastConversationSeq,
  })
}

export function closed(step: TurnStep, code: number): void {
  const { turn } = step
  loseConnection(step)
  if (isFinished(turn)) return
  // Only the connection that brought the error ends the turn, not a server that is still restarting.
  const fatal = !RESTART_CLOSE_CODES.has(code) && turn.reconnectAttempt === 0
  if (turn.streamError && fatal) rejectWithError(step, new Error(turn.streamError))
  else scheduleReconnect(step)
}

function loseConnection({ turn, call }: TurnStep) {
  // The server has read the message, and its answer may be what was lost.
  if (turn.authenticated && !knownTurn(turn)) turn.admissionOutcomeUnknown ??= UNCONFIRMED
  turn.connected = false
  turn.resyncPending = false
  turn.awaitingReply = false
  call('stopWaiting', 'handshake', 'watchdog', 'resync', 'probe')
}

export function handshakeDue(step: TurnStep): void {
  if (step.turn.authenticated && step.turn.streamAcknowledged) return
  restartConnection(step, 'Chat stream handshake timed out.', 4001)
}

/** Replaces the connection by a new one, after the usual wait. */
export function restartConnection(step: TurnStep, reason: string, code = 1000): void {
  if (isFinished(step.turn)) return
  disconnect(step, reason, code)
  scheduleReconnect(step)
}

function disconnect(step: TurnStep, reason: string, code: number) {
  loseConnection(step)
  step.call('disconnect', code, reason)
}

/** The token may have run out while the machine slept. The server has not read what followed it. */
export function tokenRefused(step: TurnStep, message: string): void {
  disconnect(step, 'transient-unavailability', 1000)
  step.call('replaceToken', message)
}

/** A new token is tried at once. Without one, whatever was sent before is worth another connection. */
export function tokenReplaced(
  step: TurnStep,
  { replaced, message }: TurnInput<'token-replaced'>,
): void {
  const { turn } = step
  if (replaced && !turn.triesNewToken) {
    connect(step)
    turn.triesNewToken = true
  } else if (turn.reconnectAttempt > 0) {
    scheduleReconnect(step)
  } else {
    rejectWithError(step, new Error(turn.admissionOutcomeUnknown ?? message))
  }
}

/** Sends the turn command again: its idempotency key tells the server whether it knows it already. */
export function retryAdmission(step: TurnStep, message: string): void {
  if (isFinished(step.turn)) return
  step.turn.admissionOutcomeUnknown = message
  restartConnection(step, 'admission-retry')
}

function scheduleReconnect(step: TurnStep): void {
  const { turn, now, call } = step
  if (isFinished(turn) || turn.reconnectPending || turn.confirmingTurn) return
  turn.reconnectFailingSince ??= now
  const known = knownTurn(turn)
  if (known && now - turn.reconnectFailingSince >= GIVE_UP_AFTER_MS) {
    turn.confirmingTurn = true
    call('read', 'giving-up', known)
  } else if (!known && turn.reconnectAttempt >= MAX_RECONNECTS_OF_UNKNOWN_TURN) {
    giveUp(step)
  } else {
    turn.reconnectPending = true
    call('waitToReconnect', chatStreamBackoffMs(turn.reconnectAttempt))
    turn.reconnectAttempt += 1
  }
}

export function reconnectDue(step: TurnStep): void {
  step.turn.reconnectPending = false
  step.tell((to) => to.onConnectionStatus?.({ state: 'reconnecting', retryInSeconds: 0 }))
  connect(step)
}

/** The server took up the turn again: the run of failures is over. */
export function reconnected({ turn, call, tell }: TurnStep): void {
  turn.reconnectAttempt = 0
  turn.reconnectFailingSince = null
  turn.reconnectPending = false
  turn.admissionOutcomeUnknown = null
  call('stopReconnecting')
  tell((to) => to.onConnectionStatus?.({ state: 'connected' }))
}

/** The turn is followed again: its server, conversation and id are all known. */
export function reportHealthyTransport({ turn, call, tell }: TurnStep): void {
  const known = knownTurn(turn)
  if (!turn.authenticated || !turn.streamAcknowledged || !known) return
  call('stopWaiting', 'handshake')
  tell((to) => to.onConnectionStatus?.({ state: 'connected', authenticated: true, ...known }))
}

/** The turn may have ended while it could not be followed. */
export function turnConfirmed(
  step: TurnStep,
  turnId: string,
  conversation: ChatConversation | null,
): void {
  step.turn.confirmingTurn = false
  if (conversation && !runsTurn(conversation, turnId)) resolveWithConversation(step, conversation)
  else giveUp(step)
}

function giveUp(step: TurnStep) {
  const { admissionOutcomeUnknown, protocolState } = step.turn
  rejectWithError(
    step,
    admissionOutcomeUnknown
      ? new Error(admissionOutcomeUnknown)
      : new ChatTransportError(protocolState.currentConversationId, protocolState.activeTurnId),
  )
}
