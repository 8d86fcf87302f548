/*
 * Turns a streamed warning into the live activity of a turn. An ordinary warning is added to the
 * work and to the listed activities, whereas one about reconnecting goes to the list only, so that
 * it can be taken out again without a trace in the work.
 */
import { appendLiveActivity } from '../activities/activityList'
import type { LiveActivity } from '../activities/liveActivity'
import { liveActivityFromWarning } from '../activities/parseStreamedActivity'
import type { LiveTurnState } from './liveTurnState'
import { appendActivityWork } from './liveWork'

/** The deployment lost its AI provider and tries again; once it is back, nobody needs to know. */
const RECONNECTING = /agent provider stopped responding|retrying in [^]*attempt/i

const isReconnecting = ({ kind, message }: LiveActivity): boolean =>
  kind === 'warning' && RECONNECTING.test(message)

export function reduceLiveTurnWarning(
  turn: LiveTurnState,
  warning: { message: string },
  nowMs: number,
): LiveTurnState {
  const liveActivity = liveActivityFromWarning(warning, nowMs)
  const isPassing = isReconnecting(liveActivity)
  // Earlier reconnect warnings are removed before the new one is added, so attempts 1, 2 and 3
  // don't pile up.
  const { outcomes, work } = isPassing ? withoutReconnectWarnings(turn) : turn
  return {
    ...turn,
    phase: undefined,
    liveActivity,
    work: isPassing ? work : appendActivityWork(work, liveActivity, turn.round.number),
    outcomes: {
      ...outcomes,
      liveActivities: appendLiveActivity(outcomes.liveActivities, liveActivity),
    },
  }
}

/** The turn once the connection is back. */
export function withoutReconnectWarnings(turn: LiveTurnState): LiveTurnState {
  const { liveActivity, outcomes } = turn
  const listed = outcomes.liveActivities ?? []
  const left = listed.filter((activity) => !isReconnecting(activity))
  if (left.length === listed.length) return turn
  // If the live activity was itself a reconnect warning, the last activity left takes its place,
  // or undefined when none is left.
  return {
    ...turn,
    liveActivity: liveActivity && isReconnecting(liveActivity) ? left.at(-1) : liveActivity,
    outcomes: { ...outcomes, liveActivities: left.length > 0 ? left : undefined },
  }
}
