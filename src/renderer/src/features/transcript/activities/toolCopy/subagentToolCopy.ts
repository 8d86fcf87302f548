/*
 * Words sub-agent tool calls for the transcript: one function words the row of a single call, the
 * other the header of a run of calls. Both find the label by the trimmed tool name in one table,
 * and a name that is not in it gives undefined.
 */
import type { LiveActivity } from '../liveActivity'
import type { ToolCallActivityCopy } from './toolActivityCopy'

const SUBAGENT_LABELS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    list_available_agents: 'Discovering',
    list_subagents: 'Listing',
    list_active_agents: 'Checking',
    launch_subagent: 'Requesting launch',
    get_subagent: 'Checking',
    wait_for_subagent: 'Waiting',
    wait_for_all_subagents: 'Waiting',
    steer_subagent: 'Guiding',
    clear_subagent: 'Clearing',
  }),
)
const PREFIX = 'Agents'

const labelOf = (activity: LiveActivity | undefined): string | undefined =>
  SUBAGENT_LABELS.get(activity?.tool?.trim() ?? '')

export function subagentToolCallActivityCopy(
  activity: LiveActivity,
): ToolCallActivityCopy | undefined {
  const label = labelOf(activity)
  return label ? { iconKey: 'bot', prefix: PREFIX, label } : undefined
}

/** Sums up a run of sub-agent calls, each tool once, for the progress line. */
export function subagentToolCallHeaderLabel(
  activities: readonly LiveActivity[],
): string | undefined {
  // The last call decides whether there is a header at all; an empty list ends here too.
  if (!labelOf(activities.at(-1))) return undefined
  // Keyed by tool, so launch_subagent, wait_for_subagent, launch_subagent gives "Agents ·
  // Requesting launch, Waiting".
  const labels = new Map(activities.map((activity) => [activity.tool?.trim(), labelOf(activity)]))
  return `${PREFIX} · ${[...labels.values()].filter(Boolean).join(', ')}`
}
