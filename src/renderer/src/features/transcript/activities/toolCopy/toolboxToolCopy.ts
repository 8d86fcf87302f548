/*
 * Words the two calls that deal with tool groups, listing them and opening one; any other tool
 * gives undefined. For an opened group the trimmed message is the group's key and picks the row.
 * The header label is read off that same row, so the two cannot differ.
 */
import type { LiveActivity } from '../liveActivity'
import type { ToolCallActivityCopy } from './toolActivityCopy'

function openedGroup(activity: LiveActivity): ToolCallActivityCopy {
  switch (activity.message.trim()) {
    case 'google_sheets': {
      // Every action but 'completed', a missing one included, reads "Loading".
      const verb = activity.action === 'completed' ? 'Loaded' : 'Loading'
      return { iconKey: 'googleSheets', label: `${verb} Google Sheets`, emphasis: true }
    }
    case 'analysis':
      return { iconKey: 'computer', label: 'Booting Sandbox', emphasis: true }
    default:
      return { iconKey: 'computer', label: 'Loading more tools', emphasis: true }
  }
}

/** An agent finds and loads its tools in groups. */
export function toolboxToolCallActivityCopy(
  activity: LiveActivity,
): ToolCallActivityCopy | undefined {
  const tool = activity.tool?.trim()
  if (tool === 'open_tool_group') return openedGroup(activity)
  if (tool !== 'list_tool_groups') return undefined
  return { iconKey: 'search', label: 'Searching tools', emphasis: true }
}

export const toolboxToolCallHeaderLabel = (activity: LiveActivity): string | undefined =>
  toolboxToolCallActivityCopy(activity)?.label
