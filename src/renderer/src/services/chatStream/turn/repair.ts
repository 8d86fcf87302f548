import type { ChatConversation } from '../../loomwell/chatConversation'
import { steppedWait } from '../../sockets/waits'
import { runsTurn, serverLifecycle } from '../conversation'
import { restartConnection, subscribe } from './connection'
import { resolveWithConversation } from './settlement'
import { isFinished, knownTurn } from './state'
import type { TurnStep } from './step'

const RESYNC_WAITS_MS = [0, 5000, 10_000, 20_000, 30_000]
const WATCHDOG_MS = 30_000
/** A running turn that shows no progress for so long is looked after. */
const TURN_QUIET_MS = 45_000
/** How long a server may take to react to a request on an open connection. */
const PROBE_REPLY_MS = 10_000
const REPLAYS_WITHOUT_PROGRESS = 2

/** Has the events after the last applied one sent again. */
function requestReplay(step: TurnStep): void {
  const { turn, call } = step
  if (!turn.connected) return // The next connection asks for them by itself.
  if (!turn.protocolState.currentConversationId) {
    return restartConnection(step, 'transient-unavailability')
  }
  subscribe(step)
  turn.awaitingReply = true
  call('wait', 'probe', PROBE_REPLY_MS)
}

/**
 * Asks for a replay after an event that did not fit, unless one is on its way already.
 * Returns false when replays have changed nothing, so that the same refusal cannot go round for ever.
 */
export function replayHelps(step: TurnStep): boolean {
  const { turn, now } = step
  const requestedAt = turn.replayRequestedAt
  if (requestedAt !== null && now - requestedAt < PROBE_REPLY_MS) return true
  if (turn.fruitlessReplays >= REPLAYS_WITHOUT_PROGRESS) return false
  turn.fruitlessReplays += 1
  requestReplay(step)
  return true
}

export function probeDue(step: TurnStep): void {
  if (step.turn.awaitingReply) restartConnection(step, 'liveness-probe-unanswered', 4002)
}

export function watchProgress({ turn, call }: TurnStep): void {
  if (knownTurn(turn) && !isFinished(turn)) call('wait', 'quiet', TURN_QUIET_MS)
}

/** Compares with the stored conversation, which tells whether the turn still runs. */
export function scheduleChatResync({ turn, call }: TurnStep): void {
  if (isFinished(turn) || !knownTurn(turn) || turn.resyncInFlight || turn.resyncPending) return
  turn.resyncPending = true
  call('wait', 'resync', steppedWait(RESYNC_WAITS_MS, turn.resyncAttempt))
}

export function resetResyncBackoff(step: TurnStep): void {
  const { turn, call } = step
  turn.resyncAttempt = 0
  if (!turn.resyncPending) return
  turn.resyncPending = false
  call('stopWaiting', 'resync')
  watchProgress(step)
}

export function resyncDue({ turn, call }: TurnStep): void {
  const known = knownTurn(turn)
  turn.resyncPending = false
  if (!known) return
  turn.resyncInFlight = true
  call('read', 'resync', known)
}

export function resynced(
  step: TurnStep,
  turnId: string,
  conversation: ChatConversation | null,
): void {
  const { turn } = step
  turn.resyncInFlight = false
  if (conversation && lifecycleChanged(step, conversation)) turn.resyncAttempt = 0
  if (conversation && !runsTurn(conversation, turnId)) {
    return resolveWithConversation(step, conversation)
  }
  turn.resyncAttempt += 1
  if (conversation) requestReplay(step)
  else scheduleChatResync(step)
  watchProgress(step)
}

function lifecycleChanged({ turn }: TurnStep, conversation: ChatConversation): boolean {
  const previous = turn.lastServerLifecycle
  turn.lastServerLifecycle = serverLifecycle(conversation)
  return previous !== null && previous !== turn.lastServerLifecycle
}

/** Deployments that do not recover interrupted turns leave it to the client to notice their end. */
export function scheduleLegacyWatchdog({ turn, call }: TurnStep): void {
  if (turn.serverRecoversTurns !== false || isFinished(turn) || !knownTurn(turn)) return
  call('wait', 'watchdog', WATCHDOG_MS)
}

export function watchdogDue({ turn, call }: TurnStep): void {
  const known = knownTurn(turn)
  if (known) call('read', 'watchdog', known)
}

export function watchdogRead(
  step: TurnStep,
  turnId: string,
  conversation: ChatConversation | null,
): void {
  if (conversation && lifecycleChanged(step, conversation)) resetResyncBackoff(step)
  if (conversation && !runsTurn(conversation, turnId)) resolveWithConversation(step, conversation)
  else scheduleLegacyWatchdog(step)
}
