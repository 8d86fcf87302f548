/*
 * Takes a piece of answer or reasoning text into the turn's state. Both kinds end the wait and the
 * retry note. Reconnect warnings are looked for only while no phase is set, as after an activity,
 * so the deltas that follow skip that step.
 */
import type { LiveTurnPhase } from '../chatMessage'
import type { LiveRound, LiveTurnState } from './liveTurnState'
import { appendTextWork } from './liveWork'
import { withoutReconnectWarnings } from './warnings'

/** Text tells that the agent goes on, and that its AI provider is back. */
const resumed = (turn: LiveTurnState, phase: LiveTurnPhase): LiveTurnState => ({
  ...(turn.phase ? turn : withoutReconnectWarnings(turn)),
  phase,
  wait: undefined,
  retryNote: undefined,
})

/** Answer text never opens a round. */
export const reduceLiveTurnAnswerDelta = (turn: LiveTurnState, delta: string): LiveTurnState => ({
  ...resumed(turn, 'responding'),
  round: { ...turn.round, hasText: true },
  work: appendTextWork(turn.work, 'assistant_text', delta, turn.round.number),
})

export function reduceLiveTurnThinkingDelta(turn: LiveTurnState, delta: string): LiveTurnState {
  // Worked out first, so that the text is filed under the new number: after a break, round 0 with
  // text becomes 1.
  const round = resumedRound(turn.round)
  return {
    ...resumed(turn, 'thinking'),
    round,
    work: appendTextWork(turn.work, 'reasoning_summary', delta, round.number),
  }
}

const resumedRound = ({ number, hasText, isBreakPending }: LiveRound): LiveRound => ({
  number: isBreakPending && hasText ? number + 1 : number,
  hasText: true,
  isBreakPending: false,
})
