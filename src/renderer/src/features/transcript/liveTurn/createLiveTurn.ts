/*
 * Holds the state of one running turn and draws its answer anew as stream events change it. Each
 * callback first asks the host whether the turn, and the event where it has one, is still current,
 * then hands the state to a reducer. Rare events go through change and are painted at once; text
 * deltas and preamble history go through changeSoon and share one paint per frame. Both replace
 * the same `turn` variable, so a later event builds on text that hasn't been painted yet.
 */
import type { Clock } from '@shared/time/clock'
import type { NextFrame } from '@renderer/kit/lib/nextFrame'
import type { ChatStreamCallbacks, ChatStreamEventMeta } from '@renderer/services/chatStream'
import type { LiveAnswer } from '../chatMessage'
import { mergeConfirmedLivePreambles, resetLiveTurnForRetry } from './attempts'
import { liveAnswer } from './liveAnswer'
import type { LiveTurnState } from './liveTurnState'
import { reduceLiveTurnActivity } from './reduceActivity'
import { reduceLiveTurnAnswerDelta, reduceLiveTurnThinkingDelta } from './reduceText'
import { reduceLiveTurnApproval } from './waits'
import { reduceLiveTurnWarning, withoutReconnectWarnings } from './warnings'

export interface LiveTurnHost {
  clock: Pick<Clock, 'now'>
  nextFrame: NextFrame
  /** Whether the turn is still the one to show, and the event one of its own. */
  isCurrent(meta?: ChatStreamEventMeta): boolean
  show(answer: LiveAnswer): void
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

export interface LiveTurn {
  callbacks: Required<Pick<ChatStreamCallbacks, Handled>>
  /** The turn as far as it has come, whether or not the display has shown it. */
  answer(): LiveAnswer
  /** Changes the turn, and shows it at once. */
  change(update: (turn: LiveTurnState) => LiveTurnState): void
}

/** Folds what a turn's stream tells into the state that its message is drawn from. */
export function createLiveTurn(initial: LiveTurnState, host: LiveTurnHost): LiveTurn {
  // Taken off the host and called alone, so an implementation of isCurrent must not depend on
  // `this`.
  const { clock, isCurrent } = host
  let turn = initial
  let cancelPaint: (() => void) | null = null

  function paint() {
    // A direct paint covers whatever the scheduled one would have shown, so that one is cancelled.
    // Clearing the handle also lets changeSoon ask for a new frame; otherwise later deltas would
    // never be scheduled.
    cancelPaint?.()
    cancelPaint = null
    // Asked again because the turn may have been replaced between the event and its frame.
    if (isCurrent()) host.show(liveAnswer(turn))
  }
  function change(update: (turn: LiveTurnState) => LiveTurnState) {
    const before = turn
    turn = update(turn)
    // Compared by identity: an update that changes nothing must return the same object to avoid a
    // paint.
    if (turn !== before) paint()
  }
  /** For what comes many times a second. */
  function changeSoon(update: (turn: LiveTurnState) => LiveTurnState) {
    // The state changes at once and just the paint waits. Ten deltas before the next frame are all
    // folded in, but shown once.
    turn = update(turn)
    cancelPaint ??= host.nextFrame(paint)
  }

  return {
    answer: () => liveAnswer(turn),
    change,
    callbacks: {
      onDelta(delta, meta) {
        if (isCurrent(meta)) changeSoon((now) => reduceLiveTurnAnswerDelta(now, delta))
      },
      onThinkingDelta(delta, meta) {
        if (isCurrent(meta)) changeSoon((now) => reduceLiveTurnThinkingDelta(now, delta))
      },
      onWarning(warning, meta) {
        if (isCurrent(meta)) change((now) => reduceLiveTurnWarning(now, warning, clock.now()))
      },
      onActivity(activity, meta) {
        if (isCurrent(meta)) change((now) => reduceLiveTurnActivity(now, activity))
      },
      onApprovalRequested(proposalId, meta) {
        if (isCurrent(meta)) change((now) => reduceLiveTurnApproval(now, proposalId, meta))
      },
      onWaiting(meta, reason) {
        // Any reason other than 'local_operation', a missing one included, counts as a wait for
        // agents.
        const wait = reason === 'local_operation' ? 'computer' : 'agents'
        if (isCurrent(meta)) change((now) => ({ ...now, wait }))
      },
      onAttemptReset(message, meta, attempt) {
        // Deltas that still wait for a frame are in `turn` already, so the reset sees them, and
        // its paint cancels that frame.
        if (isCurrent(meta))
          change((now) => resetLiveTurnForRetry(now, message, clock.now(), attempt))
      },
      onPreambleHistory(items, meta) {
        if (isCurrent(meta)) changeSoon((now) => mergeConfirmedLivePreambles(now, items))
      },
      onConnectionStatus(status) {
        // This event carries no meta, so the check covers the turn alone.
        if (!status || !isCurrent()) return
        const isAway = status.state === 'reconnecting'
        change((now) => {
          const next = isAway ? now : withoutReconnectWarnings(now)
          // An unset isAway counts as false. A repeated status that changes neither this flag nor
          // the warnings can thus return the same object and paint nothing.
          return isAway === Boolean(next.isAway) ? next : { ...next, isAway }
        })
      },
    },
  }
}
