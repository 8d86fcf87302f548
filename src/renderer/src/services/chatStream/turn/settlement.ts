import type { ChatConversation } from '../../loomwell/chatConversation'
import { isFinished } from './state'
import type { TurnStep } from './step'

/** A stop by the user or by the end of the session; callers know it by its name. */
class ChatStoppedError extends Error {
  override readonly name = 'AbortError'

  constructor() {
    super('Chat generation stopped.')
  }
}

/** The first terminal event ends every wait of the turn; returns false for a later one. */
export function beginTerminalSettlement({ turn, call, tell }: TurnStep): boolean {
  if (isFinished(turn)) return false
  turn.terminalSettlementStarted = true
  call('stopWaiting', 'handshake', 'resync', 'watchdog', 'quiet', 'probe')
  call('stopReconnecting')
  call('endControls', 'Chat turn already completed.', true)
  tell((to) => to.onConnectionStatus?.(null))
  return true
}

function cleanUp({ turn, call, tell }: TurnStep, code: number, reason: string) {
  const stopped = reason === 'client-stop'
  turn.settled = true
  call('stopWaiting', 'handshake', 'resync', 'watchdog', 'quiet', 'probe')
  call('stopReconnecting')
  tell((to) => to.onConnectionStatus?.(null))
  // After a stop nothing may be sent: the user may have left this deployment.
  call('endControls', 'Chat stream closed before command acknowledgement.', !stopped)
  call('disconnect', code, reason)
}

export function resolveWithConversation(step: TurnStep, conversation: ChatConversation): void {
  if (step.turn.settled) return
  cleanUp(step, 1000, 'done')
  step.call('resolve', conversation)
}

export function rejectWithError(step: TurnStep, error: Error): void {
  if (step.turn.settled) return
  cleanUp(step, 1000, 'done')
  step.call('reject', error)
}

export function abortStream(step: TurnStep): void {
  if (step.turn.settled) return
  cleanUp(step, 4000, 'client-stop')
  step.call('reject', new ChatStoppedError())
}
