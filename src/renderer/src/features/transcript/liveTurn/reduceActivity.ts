/*
 * Takes one streamed activity into the state of a running turn. The activity is read as a file
 * read if it is one and as a general activity otherwise, then checked against what is known, and
 * only then added to the rows, the work and the outcomes. It is filed under the open round and
 * leaves a break, which later reasoning uses to open the next round. It also ends the phase, the
 * wait and the retry note, as it shows that the agent goes on.
 */
import type { ChatStreamActivity } from '@renderer/services/chatStream'
import { appendLiveActivity, isUpdatedBy } from '../activities/activityList'
import type { LiveActivity } from '../activities/liveActivity'
import {
  isStaleLocalOperationActivity,
  localOperationActivityIdentity,
} from '../activities/localOperations'
import { nativeActivityWorkKey } from '../activities/nativeToolCalls'
import { liveActivityFromStream } from '../activities/parseStreamedActivity'
import {
  appendReadActivity,
  liveActivityFromReadActivity,
  readActivityFromStream,
} from '../activities/readActivities'
import {
  appendNew,
  connectorConnectionRequestsFromActivities,
  documentVersionRestoreRequestsFromActivities,
  notificationSentsFromActivities,
  scheduleChangesFromActivities,
  upsertScheduleChange,
  type ScheduleChange,
} from '../activities/turnOutcomes'
import type { TurnOutcomes } from '../chatMessage'
import type { LiveTurnState } from './liveTurnState'
import { appendActivityWork, itemOfOperation, type LiveWork } from './liveWork'

export function reduceLiveTurnActivity(
  turn: LiveTurnState,
  activity: ChatStreamActivity,
): LiveTurnState {
  const { outcomes, round, work } = turn
  const reads = readsWith(activity, outcomes)
  // A file read has its own wording, which takes precedence over the general one.
  const reported = reads.liveActivity ?? liveActivityFromStream(activity)
  const listed = outcomes.liveActivities
  // This comes before anything is changed, so an overtaken report does not end a wait or mark a
  // break either.
  if (isStale(reported, listed)) return turn

  // A repeated report hands on the same array, and the comparison with `listed` below then leaves
  // the work alone too. For example, a search held as failed is not set back by a late "running".
  const liveActivities = isRepeated(reported, work) ? listed : appendLiveActivity(listed, reported)
  return {
    ...turn,
    phase: undefined,
    wait: undefined,
    retryNote: undefined,
    round: { ...round, isBreakPending: true },
    work:
      reported && liveActivities !== listed
        ? appendActivityWork(work, reported, round.number, nativeActivityWorkKey(activity))
        : work,
    liveActivity: reported ?? turn.liveActivity,
    outcomes: {
      ...outcomes,
      ...outcomesWith(activity, outcomes),
      liveActivities,
      readActivities: reads.readActivities,
      fileReadCount: reads.fileReadCount,
    },
  }
}

/** The files read so far. Later reports of one read keep the wording of the first. */
function readsWith(
  activity: ChatStreamActivity,
  { readActivities, fileReadCount }: TurnOutcomes,
): Pick<TurnOutcomes, 'readActivities' | 'fileReadCount'> & { liveActivity?: LiveActivity } {
  const read = readActivityFromStream(activity)
  if (!read) return { readActivities, fileReadCount }
  const { operationId } = read
  // Without an operation id a read cannot be matched, so it is treated as new.
  const known = operationId
    ? readActivities?.find((held) => held.operationId === operationId)
    : undefined
  // The count is replaced by that of a new read, not added up, and a repeated read or one without
  // a count leaves it as it was.
  return {
    liveActivity: liveActivityFromReadActivity(known ?? read),
    readActivities: appendReadActivity(readActivities, read),
    fileReadCount: known ? fileReadCount : (read.count ?? fileReadCount),
  }
}

/** Whether more is known of the same local operation already: reports may overtake one another. */
function isStale(
  reported: LiveActivity | undefined,
  listed: readonly LiveActivity[] | undefined,
): boolean {
  const identity = reported && localOperationActivityIdentity(reported)
  // Only local operations have this identity; other activities are never stale here and are left
  // to isRepeated.
  if (!identity) return false
  const held = listed?.find((row) => localOperationActivityIdentity(row) === identity)
  return held !== undefined && isStaleLocalOperationActivity(held, reported)
}

/** Whether the turn's work tells as much of the same operation; the rows hold only the latest. */
function isRepeated(reported: LiveActivity | undefined, work: LiveWork): boolean {
  // A report without an operation id finds no item and so never counts as repeated.
  const known = itemOfOperation(work, reported?.operationId)?.activity
  return known !== undefined && reported !== undefined && !isUpdatedBy(known, reported)
}

/** What the turn has left behind, with what this activity adds. */
function outcomesWith(activity: ChatStreamActivity, outcomes: TurnOutcomes): TurnOutcomes {
  const scheduleChange = scheduleChangeFromStream(activity)
  // Notifications and requests are matched by their ids, so a repeated report adds no second
  // entry. A schedule change is merged instead, since later ones alter what is known of the same
  // schedule.
  return {
    notificationSents: appendNew(
      outcomes.notificationSents,
      notificationSentsFromActivities([activity]),
      ({ notificationId }) => notificationId,
    ),
    scheduleChanges: scheduleChange
      ? upsertScheduleChange(outcomes.scheduleChanges, scheduleChange)
      : outcomes.scheduleChanges,
    documentVersionRestoreRequests: appendNew(
      outcomes.documentVersionRestoreRequests,
      documentVersionRestoreRequestsFromActivities([activity]),
      ({ requestId }) => requestId,
    ),
    connectorConnectionRequests: appendNew(
      outcomes.connectorConnectionRequests,
      connectorConnectionRequestsFromActivities([activity]),
      ({ requestId }) => requestId,
    ),
  }
}

/** A schedule that completes while the turn still runs may yet run again. */
function scheduleChangeFromStream(activity: ChatStreamActivity): ScheduleChange | undefined {
  const change = scheduleChangesFromActivities([activity])?.[0]
  // The status is changed in a copy, before the merge, so the outcomes never hold "completed" from
  // a streamed activity.
  return change?.status === 'completed' ? { ...change, status: 'scheduled' } : change
}
