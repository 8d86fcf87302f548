import {
  isPendingNativeRead,
  liveVisibleActivities,
  namedActivityRows,
} from '../activities/activityRows'
import { isDriveSearchTool } from '../activities/googleActivity'
import { collectSheetActivity } from '../activities/googleCollections'
import type { LiveActivity } from '../activities/liveActivity'
import { isSuppressedTurnActivity } from '../activities/parseWorkActivity'
import type { ActivityBubbleRow } from '../activities/rowList'
import { sheetActionLabel } from '../activities/toolCopy/googleToolCopy'
import { isRejectedNativeOutcome } from '../activities/toolCopy/nativeOutcomes'
import { isTerminalLifecycle } from '../turnWork/lifecycle'
import type { TurnLifecycle, TurnWorkItem } from '../turnWork/records'

/** Nothing still runs in a turn that is over: nobody learned how such a call ended. */
function settled(activity: LiveActivity): LiveActivity {
  const isUncertain =
    activity.action === 'running' &&
    (isDriveSearchTool(activity.tool) || sheetActionLabel(activity) !== undefined)
  return isUncertain ? { ...activity, action: 'unconfirmed' } : activity
}

type Rows = readonly ActivityBubbleRow[]

/** The same rows for the same activity, so that long work is not worded and drawn anew with every step. */
const rowsWhileRunning = new WeakMap<LiveActivity, Rows>()
const rowsOnceOver = new WeakMap<LiveActivity, Rows>()

/** The rows of one activity within a turn's work. */
export function workRows(activity: LiveActivity | undefined, lifecycle?: TurnLifecycle): Rows {
  if (!activity) return []
  const isOver = lifecycle !== undefined && isTerminalLifecycle(lifecycle)
  const known = isOver ? rowsOnceOver : rowsWhileRunning
  const rows = known.get(activity) ?? wordRows(activity, isOver)
  known.set(activity, rows)
  return rows
}

function wordRows(activity: LiveActivity, isOver: boolean): Rows {
  if (isSuppressedTurnActivity(activity)) return []
  if (isRejectedNativeOutcome(activity) || isPendingNativeRead(activity)) return []
  const rows = namedActivityRows(liveVisibleActivities([isOver ? settled(activity) : activity]))
  if (rows.length === 0) return [{ iconKey: 'loomwell', label: activity.message }]
  return isOver && activity.searchState === 'running'
    ? rows.map((row) => ({ ...row, prefix: 'Search outcome unavailable for' }))
    : rows
}

const INVITATION_TOOLS: ReadonlySet<string | undefined> = new Set([
  'respondToCalendarEvent',
  'proposeNewMicrosoftCalendarTime',
])

/** Whether an activity is a result of its turn, which is shown below the answer once the turn is over. */
export function isTurnResult(activity: LiveActivity, lifecycle: TurnLifecycle): boolean {
  if (!isTerminalLifecycle(lifecycle)) return false
  if (activity.calendarChange || activity.kind === 'notification_sent') return true
  return (
    lifecycle === 'succeeded' &&
    activity.kind === 'tool_call' &&
    INVITATION_TOOLS.has(activity.tool)
  )
}

/** Activities name a spreadsheet by its title as soon as one of them has told it. */
export function withSheetTitles(items: readonly TurnWorkItem[]): readonly TurnWorkItem[] {
  const sheets = collectSheetActivity(items.flatMap(({ activity }) => activity ?? []))
  if (sheets.size === 0) return items
  return items.map((item) => {
    const { activity } = item
    const title = activity?.spreadsheetTitle ?? sheets.get(activity?.spreadsheetId ?? '')?.title
    return activity && title !== activity.spreadsheetTitle
      ? { ...item, activity: { ...activity, spreadsheetTitle: title } }
      : item
  })
}
