import type { Clock } from '@shared/time/clock'
import type { ChatStreamCallbacks, ChatStreamEventMeta } from '@renderer/services/chatStream'
import type { ChatMessage } from '../chatMessage'
import { reduceLiveTurnActivity } from './reduceActivity'
import { createApprovalEventProjector } from './approvalWait'
import {
  mergeConfirmedLivePreambles,
  resetLiveTurnForRetry,
  retryLiveTurnMessage,
} from './attempts'
import {
  createLiveTurnState,
  liveTurnMessage,
  reduceLiveTurnAnswerDelta,
  reduceLiveTurnThinkingDelta,
  type LiveTurnState,
  type LiveTurnUpdate,
} from './liveTurnState'
import { markLiveTurnWaiting } from './waiting'
import { clearReconnectWarning, reduceLiveTurnWarning } from './warnings'

export interface LiveTurnHost {
  turn: Pick<LiveTurnState, 'pendingId' | 'scene' | 'startedAtMs'>
  clock: Pick<Clock, 'now'>
  /** Runs with the next frame of the display; answers what cancels it. */
  nextFrame(run: () => void): () => void
  /** Whether the turn is still the one to show, and the event one of its own. */
  isCurrent(meta?: ChatStreamEventMeta): boolean
  /** The message that shows the turn, while the transcript holds one. */
  pendingMessage(): ChatMessage | undefined
  showPendingMessage(message: ChatMessage): void
}

type Handled =
  | 'onDelta'
  | 'onThinkingDelta'
  | 'onWarning'
  | 'onActivity'
  | 'onApprovalRequested'
  | 'onWaiting'
  | 'onAttemptReset'
  | 'onPreambleHistory'
  | 'onConnectionStatus'

export interface LiveTurnCallbacks {
  callbacks: Required<Pick<ChatStreamCallbacks, Handled>>
  /** Shows the answer as far as it has come, whether or not the display has a frame for it. */
  paintPendingAnswer(): void
  cancelScheduledStreamPaint(): void
}

/** Folds what a turn's stream tells into the one message that shows the turn. */
export function buildLiveTurnCallbacks(host: LiveTurnHost): LiveTurnCallbacks {
  const { clock, isCurrent, pendingMessage, showPendingMessage } = host
  const projectApproval = createApprovalEventProjector()
  let state = createLiveTurnState(host.turn)
  let cancelPaint: (() => void) | null = null

  function show(update: LiveTurnUpdate) {
    state = update.state
    showPendingMessage(update.message)
  }
  function updatePending(update: (message: ChatMessage) => ChatMessage) {
    const pending = pendingMessage()
    if (pending) showPendingMessage(update(pending))
  }

  function cancelScheduledStreamPaint() {
    cancelPaint?.()
    cancelPaint = null
  }
  function paintPendingAnswer() {
    cancelScheduledStreamPaint()
    if (isCurrent()) showPendingMessage(liveTurnMessage(state, pendingMessage()))
  }
  /** The first text after a warning tells that the AI provider is back. */
  function endProviderWarnings() {
    if (!state.currentPhase) updatePending(clearReconnectWarning)
  }
  function paintSoon() {
    cancelPaint ??= host.nextFrame(paintPendingAnswer)
  }

  return {
    paintPendingAnswer,
    cancelScheduledStreamPaint,
    callbacks: {
      onDelta(delta, meta) {
        if (!isCurrent(meta)) return
        endProviderWarnings()
        state = reduceLiveTurnAnswerDelta(state, delta)
        paintSoon()
      },
      onThinkingDelta(delta, meta) {
        if (!isCurrent(meta)) return
        endProviderWarnings()
        show(reduceLiveTurnThinkingDelta(state, pendingMessage(), delta))
      },
      onWarning(warning, meta) {
        if (isCurrent(meta))
          show(reduceLiveTurnWarning(state, pendingMessage(), warning, clock.now()))
      },
      onActivity(activity, meta) {
        if (isCurrent(meta)) show(reduceLiveTurnActivity(state, pendingMessage(), activity))
      },
      onApprovalRequested(proposalId, meta) {
        if (isCurrent(meta))
          updatePending((pending) => projectApproval(proposalId, meta, pending.turnId)(pending))
      },
      onWaiting(meta, reason) {
        if (isCurrent(meta)) updatePending((pending) => markLiveTurnWaiting(pending, reason))
      },
      onAttemptReset(message, meta, attempt) {
        if (!isCurrent(meta)) return
        cancelScheduledStreamPaint()
        const reset = resetLiveTurnForRetry(state, attempt)
        show({
          state: reset,
          message: retryLiveTurnMessage(reset, pendingMessage(), message, clock.now()),
        })
      },
      onPreambleHistory(items, meta) {
        if (!isCurrent(meta)) return
        state = mergeConfirmedLivePreambles(state, items)
        paintSoon()
      },
      onConnectionStatus(status) {
        if (status?.state === 'connected' && isCurrent()) updatePending(clearReconnectWarning)
      },
    },
  }
}
