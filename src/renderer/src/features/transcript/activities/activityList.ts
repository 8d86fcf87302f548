import type { LiveActivity } from './liveActivity'
import { isStaleLocalOperationActivity, localOperationActivityIdentity } from './localOperations'
import { isPhasedConnectorTool } from './nativeToolCalls'

type Activities = readonly LiveActivity[]

const MAX_PASSING_ROWS = 12

/** Rows that a person may still need at the end of a long turn. */
const isLasting = (row: LiveActivity): boolean =>
  row.kind === 'notification_sent' || row.calendarChange !== undefined

function keepRecent(rows: Activities): Activities {
  if (rows.length <= MAX_PASSING_ROWS) return rows
  let passing = rows.filter((row) => !isLasting(row)).length
  return rows.filter((row) => isLasting(row) || passing-- <= MAX_PASSING_ROWS)
}

const moveToEnd = (rows: Activities, held: LiveActivity, row: LiveActivity): Activities =>
  keepRecent([...rows.filter((other) => other !== held), row])

const replace = (rows: Activities, held: LiveActivity, row: LiveActivity): Activities =>
  rows.map((other) => (other === held ? row : other))

/** The row that shows the same phased call; such a call reports "running" first and its outcome later. */
function heldPhase(rows: Activities, row: LiveActivity): LiveActivity | undefined {
  if (!row.action || !row.localCallId || !row.tool || !isPhasedConnectorTool(row.tool))
    return undefined
  return rows.find((held) => held.tool === row.tool && held.localCallId === row.localCallId)
}

/** Whether a report of the same operation brings news: one that has ended stays as it is. */
export const isUpdatedBy = (held: LiveActivity, report: LiveActivity): boolean =>
  held.searchState === 'running' || (held.action === 'running' && report.action !== 'running')

function isRepeated(rows: Activities, row: LiveActivity): boolean {
  if (row.kind === 'notification_sent')
    return rows.some(
      (held) =>
        held.kind === 'notification_sent' &&
        row.notificationId !== undefined &&
        held.notificationId === row.notificationId,
    )
  const last = rows.at(-1)
  const isNamed = row.operationId !== undefined || localOperationActivityIdentity(row) !== undefined
  return !isNamed && last?.kind === row.kind && last.message === row.message
}

/**
 * Adds an activity to a turn's rows, or updates the row that already shows it. Rows are shared
 * between successive lists, and the very same list comes back when there is nothing to add.
 */
export function appendLiveActivity(
  list: Activities | undefined,
  activity: LiveActivity | undefined,
): Activities | undefined {
  const message = activity?.message.trim()
  if (!activity || !message) return list
  const row = message === activity.message ? activity : { ...activity, message }
  let rows = list ?? []

  const identity = localOperationActivityIdentity(row)
  const report = identity && rows.find((held) => localOperationActivityIdentity(held) === identity)
  if (report)
    return isStaleLocalOperationActivity(report, row) ? list : moveToEnd(rows, report, row)

  const phase = heldPhase(rows, row)
  if (phase) {
    if (phase.action !== 'running' || row.action === 'running') return list
    rows = rows.filter((held) => held !== phase)
  }
  const operation = row.operationId && rows.find((held) => held.operationId === row.operationId)
  if (row.calendarChange)
    return operation ? replace(rows, operation, activity) : [...rows, activity]
  if (operation) return isUpdatedBy(operation, row) ? replace(rows, operation, row) : list
  return isRepeated(rows, row) ? list : keepRecent([...rows, row])
}
