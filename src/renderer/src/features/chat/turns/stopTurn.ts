import { hasWork, type TurnEnding } from '@renderer/features/transcript'
import type { FollowedTurn, TurnHost } from './followedTurn'

/** A stream that was stopped may still bring what the deployment kept of the turn. */
const STOP_GRACE_MS = 1500
/** How long a stop waits for a turn that the deployment has not named yet. */
const UNNAMED_STOP_MS = 5000
const NOT_STOPPED = "Couldn't stop the response. Please try again."

/** Ends turns on the deployment, not only in this window. `isShown` is false for one that has come to its end. */
export function createTurnStop(
  host: TurnHost,
  reason: string,
  isShown: (turn: FollowedTurn) => boolean,
) {
  const { clock, port, chatStreams } = host

  const end = ({ live }: FollowedTurn, ending?: TurnEnding) =>
    live.change((turn) => ({ ...turn, ending }))

  function showStopped(turn: FollowedTurn) {
    if (!isShown(turn)) return
    const atMs = turn.live.answer().workStoppedAtMs ?? clock.now()
    end(turn, { state: 'stopped', atMs })
    const answer = turn.live.answer()
    const messages = port.messages()
    port.show({
      status: 'stopped',
      canSteer: false,
      connectionStatus: null,
      error: null,
      messages: hasWork(answer) ? messages : messages.filter(({ id }) => id !== answer.id),
    })
  }

  /** The turn went on all the while; it only was not shown. */
  function showAgain(turn: FollowedTurn) {
    if (!isShown(turn)) return
    const answer = turn.live.answer()
    const messages = port.messages()
    const isThere = messages.some(({ id }) => id === answer.id)
    port.show({
      status: 'streaming',
      canSteer: turn.controls !== null,
      error: NOT_STOPPED,
      messages: isThere ? messages : [...messages, answer],
    })
    end(turn)
  }

  async function cancel({ controls, conversationId, turnId }: FollowedTurn): Promise<boolean> {
    try {
      if (controls) {
        await controls.cancelTurn(reason)
        return true
      }
    } catch {
      // The turn's own socket may be the one that is broken.
    }
    try {
      if (!conversationId || !turnId) return false
      await chatStreams.cancelChatTurn(conversationId, turnId, reason)
      return true
    } catch (failure) {
      console.warn('[chat] Unable to cancel a turn.', failure)
      return false
    }
  }

  async function sendStop(turn: FollowedTurn) {
    turn.stop = 'sent'
    const isAgreed = turn.isOver || (await cancel(turn)) || turn.isOver
    turn.stop = isAgreed ? 'agreed' : null
    if (!isAgreed) return showAgain(turn)
    showStopped(turn)
    clock.after(STOP_GRACE_MS, () => turn.socket.abort())
  }

  return {
    async stop(turn: FollowedTurn): Promise<void> {
      if (turn.stop) return
      if (turn.turnId) {
        end(turn, { state: 'stopping', note: 'Stopping…', atMs: clock.now() })
        return sendStop(turn)
      }
      turn.stop = 'asked'
      showStopped(turn)
      clock.after(UNNAMED_STOP_MS, () => {
        if (turn.stop === 'asked') turn.socket.abort()
      })
    },
    /** Sends a stop that waited for the turn's name. */
    sendPending(turn: FollowedTurn) {
      if (turn.stop === 'asked' && turn.turnId) void sendStop(turn)
    },
  }
}
