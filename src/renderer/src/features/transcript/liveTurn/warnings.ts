import { appendLiveActivity } from '../activities/activityList'
import { liveActivityFromWarning } from '../activities/parseStreamedActivity'
import type { LiveActivity } from '../activities/liveActivity'
import { filledList } from '../activities/storedFields'
import type { ChatMessage } from '../chatMessage'
import { roundNumber } from './liveRounds'
import {
  liveTurnMessage,
  SEARCHING_MESSAGE,
  type LiveTurnState,
  type LiveTurnUpdate,
} from './liveTurnState'
import { appendActivityWork } from './liveWork'

/** The deployment lost its AI provider and tries again; once it is back, nobody needs to know. */
const RECONNECTING = /agent provider stopped responding|retrying in [^]*attempt/i

export const isReconnectWarningMessage = (message: string | undefined): boolean =>
  message !== undefined && RECONNECTING.test(message)

export const isReconnectWarningActivity = (activity: LiveActivity | undefined): boolean =>
  activity?.kind === 'warning' && isReconnectWarningMessage(activity.message)

const withoutReconnectWarnings = (
  activities: readonly LiveActivity[] = [],
): readonly LiveActivity[] | undefined =>
  filledList(activities.filter((activity) => !isReconnectWarningActivity(activity)))

export function reduceLiveTurnWarning(
  state: LiveTurnState,
  current: ChatMessage | undefined,
  warning: { message: string },
  nowMs: number,
): LiveTurnUpdate {
  const liveActivity = liveActivityFromWarning(warning, nowMs)
  const isReconnecting = isReconnectWarningActivity(liveActivity)
  const listed = current?.liveActivities
  const next: LiveTurnState = {
    ...state,
    currentPhase: undefined,
    work: isReconnecting
      ? state.work
      : appendActivityWork(state.work, liveActivity, roundNumber(state.rounds)),
  }
  const message = liveTurnMessage(next, {
    ...current,
    liveActivity,
    liveActivities: appendLiveActivity(
      isReconnecting ? withoutReconnectWarnings(listed) : listed,
      liveActivity,
    ),
  })
  return { state: next, message }
}

/** What the message shows once the connection is back. */
export function clearReconnectWarning(message: ChatMessage): ChatMessage {
  const { text, statusNote, liveActivity, liveWorkItems } = message
  const liveActivities = withoutReconnectWarnings(message.liveActivities)
  return {
    ...message,
    text: isReconnectWarningMessage(text) ? SEARCHING_MESSAGE : text,
    statusNote: isReconnectWarningMessage(statusNote) ? undefined : statusNote,
    liveActivity: isReconnectWarningActivity(liveActivity) ? liveActivities?.at(-1) : liveActivity,
    liveActivities,
    liveWorkItems: liveWorkItems?.filter(({ activity }) => !isReconnectWarningActivity(activity)),
  }
}
