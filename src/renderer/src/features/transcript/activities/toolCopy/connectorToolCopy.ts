/*
 * Words the two connector tools, looking at the rest of the list as well as at the activity
 * itself. The result has three outcomes: a row, undefined for a tool that is not handled here, and
 * 'superseded' for a request that a later, more telling one replaces.
 */
import type { LiveActivity } from '../liveActivity'
import type { ToolCallActivityCopy } from './toolActivityCopy'

const row = (label: string): ToolCallActivityCopy => ({ iconKey: 'zap', label })

/** Whether a later activity tells which application was asked for, so that this one needs no row. */
function isSuperseded(activity: LiveActivity, activities: readonly LiveActivity[]): boolean {
  // An activity that is not in the list has index -1, so the whole list is searched.
  return activities
    .slice(activities.indexOf(activity) + 1)
    .some(
      (later) =>
        later.tool === 'requestConnection' &&
        later.connectorLabel &&
        (!activity.operationId || later.connectorOperationId === activity.operationId),
    )
}

export function connectorToolCallActivityCopy(
  activity: LiveActivity,
  activities: readonly LiveActivity[],
): ToolCallActivityCopy | 'superseded' | undefined {
  const tool = activity.tool?.trim()
  if (tool === 'listConnectors') {
    // The last activity still counts as running, and so does one that is not in the list.
    const isFollowed = activities.includes(activity) && activities.at(-1) !== activity
    return row(isFollowed ? 'Checked connectors' : 'Checking connectors')
  }
  if (tool !== 'requestConnection') return undefined
  if (activity.connectorLabel) return row(`Requested ${activity.connectorLabel} connection`)
  return isSuperseded(activity, activities) ? 'superseded' : row('Requesting connection')
}
