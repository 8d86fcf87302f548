/*
 * Folds the events of a run, in the order given, into work items for a chat transcript.
 * subagentWork passes events to act, write, add or startOver, which share the list of items, the
 * current attempt and round, and a map from search operation ids to indexes in that list.
 * Activities get their words from activityOf, guided by the sets of tool names. Items already in
 * the list may still change while later events are read: texts grow, and searches take on their
 * outcome.
 */
import {
  type LiveActivity,
  type TurnLifecycle,
  type TurnWorkItem,
  searchActivityFromPayload,
} from '@renderer/features/transcript'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import type { RunStatus } from '@renderer/services/loomwell/agentRuns/runRecords'
import { runText, streamedText } from './runText'

const NAME_LIMIT = 120
const STEERING_LIMIT = 4000

/**
 * A new RunStatus is a type error until it has an entry here. A run that timed out shows as
 * failed.
 */
const LIFECYCLES: Readonly<Record<RunStatus, TurnLifecycle>> = {
  queued: 'accepted',
  running: 'running',
  waiting_for_approval: 'waiting',
  succeeded: 'succeeded',
  failed: 'failed',
  timed_out: 'failed',
  cancelled: 'stopped',
  stopped: 'stopped',
}
export const lifecycleOfRun = (status: RunStatus): TurnLifecycle => LIFECYCLES[status]

/** They say where a tool comes from, not what it was used on. */
const TOOL_FAMILIES: ReadonlySet<string> = new Set(['Loomwell', 'MCP', 'Computing'])
const FILE_READS: ReadonlySet<string> = new Set(['readDocument', 'readDocumentByPath'])
const READS: ReadonlySet<string> = new Set([...FILE_READS, 'readFile'])
const SEARCHES: ReadonlySet<string> = new Set(['searchDocuments', 'web_search'])
const LISTINGS: ReadonlySet<string> = new Set(['listDirectory', 'listTree'])

/**
 * Words what backgroundToolActivity could not word by a target. A family name may still show here:
 * readDocument with Loomwell gives "Reading Loomwell", createIssue with MCP gives "MCP".
 */
function activityLabel(tool: string, group: string | undefined): string {
  if (tool === 'thinking_summary') return 'Thinking'
  if (tool === 'tool_call_item' || tool === 'tool_call') return 'Using a tool'
  if (tool === 'web_search') return 'Searching the web'
  if (READS.has(tool)) return group ? `Reading ${group}` : 'Reading'
  if (LISTINGS.has(tool)) return 'Exploring'
  return group || (tool === 'activity' ? 'Working' : `Using ${tool}`)
}

/** What an agent in the background does with a tool, as a chat shows it. */
export function backgroundToolActivity(tool: string, group?: string): LiveActivity {
  // This group is a category, so it must be caught before it passes for a target and reads "Read
  // file_read".
  if (group === 'file_read' && FILE_READS.has(tool))
    return { kind: 'reading', tool, message: 'Read file' }
  const target = group && !TOOL_FAMILIES.has(group) ? group : undefined
  if (target && READS.has(tool)) return { kind: 'reading', tool, message: `Read ${target}` }
  if (target && SEARCHES.has(tool))
    return { kind: 'search', tool, message: `Searching for ${target}` }
  if (target && LISTINGS.has(tool)) return { kind: 'search', tool, message: `Searching ${target}` }
  return { kind: 'tool_call', tool, message: activityLabel(tool, group) }
}

type ActivityData = Extract<AgentRunEvent, { kind: 'activity' }>['data']

/** Steps of the agent's own machinery, which say nothing to people. */
const INNER_STEPS: ReadonlySet<string> = new Set([
  'tool_call_output_item',
  'reasoning_item',
  'message_output_item',
])

/** Events never change, and neither does what is shown of them. */
const activities = new WeakMap<ActivityData, LiveActivity>()

/**
 * Keyed by the data object, so folding the same events again, as when a log grows, gives the same
 * LiveActivity objects.
 */
function activityOf(tool: string, data: ActivityData): LiveActivity {
  const activity = activities.get(data) ?? wordActivity(tool, data)
  activities.set(data, activity)
  return activity
}

function wordActivity(tool: string, data: ActivityData): LiveActivity {
  const group = runText(data.group, NAME_LIMIT)
  const { state, operation_id } = data
  // Only a result from here can carry an operationId, as backgroundToolActivity sets none; act
  // needs that id to match later reports.
  const search = searchActivityFromPayload({
    tool,
    state,
    operation_id,
    message: group ?? 'the web',
  })
  if (search) return search
  const activity = backgroundToolActivity(tool, group)
  // Without a state nobody knows how far the search is, so it is worded as done: "Searched web for
  // lamps", or "Searched web" when the group is missing or MCP.
  if (tool !== 'web_search' || state) return activity
  return {
    ...activity,
    message: group && group !== 'MCP' ? `Searched web for ${group}` : 'Searched web',
  }
}

/** Texts of an attempt that starts over are written anew; what it did remains done. */
const WRITTEN: ReadonlySet<string> = new Set(['assistant_text', 'reasoning_summary'])

/** The work of a sub-agent in the form in which chats show that of their own agent. */
export function subagentWork(events: readonly AgentRunEvent[]): readonly TurnWorkItem[] {
  let items: TurnWorkItem[] = []
  const searches = new Map<string, number>()
  let attempt = 1
  let round = 0
  let hasAnsweredSinceActivity = false

  function add(event: AgentRunEvent, item: Pick<TurnWorkItem, 'kind' | 'text' | 'activity'>) {
    if (item.kind === 'activity') {
      // An answer followed by two listTree calls gives rounds 0, 1 and 1: the first call opens the
      // round and clears the flag.
      if (hasAnsweredSinceActivity) round += 1
      hasAnsweredSinceActivity = false
    }
    if (item.kind === 'assistant_text') hasAnsweredSinceActivity = true
    const { id, event_seq: sequence, created_at: createdAt } = event
    items.push({ id, sequence, attempt, round, createdAt, ...item })
  }

  function write(event: AgentRunEvent, kind: 'assistant_text' | 'reasoning_summary', text: string) {
    if (!text) return
    const last = items.at(-1)
    // Only the last item can grow, and it keeps the id and sequence of its first piece. A status
    // event adds no item, so the pieces around it still join.
    if (last?.kind === kind && last.attempt === attempt) last.text += text
    else add(event, { kind, text })
  }

  function act(event: AgentRunEvent, data: ActivityData) {
    const tool = runText(data.tool, NAME_LIMIT) ?? 'activity'
    if (tool === 'thinking_summary') return add(event, { kind: 'status', text: 'Thinking' })
    if (INNER_STEPS.has(tool)) return
    const activity = activityOf(tool, data)
    const { operationId } = activity
    const begun = operationId === undefined ? undefined : items[searches.get(operationId) ?? -1]
    // Only a search that is still running takes a later report. After running, succeeded, running
    // it stays succeeded, and the last report adds no item.
    if (begun?.activity?.searchState === 'running') begun.activity = activity
    if (begun) return
    if (operationId !== undefined) searches.set(operationId, items.length)
    add(event, { kind: 'activity', activity })
  }

  function startOver(next: number) {
    items = items.filter((item) => item.attempt !== attempt || !WRITTEN.has(item.kind))
    // Removing texts shifts the items behind them, so the indexes are built again. With a text at
    // 0 and a search at 1, the search moves to 0, and its old index would miss it.
    searches.clear()
    items.forEach(({ activity }, index) => {
      if (activity?.operationId !== undefined) searches.set(activity.operationId, index)
    })
    attempt = next
    // The answer that would have opened a round is gone, so the next activity stays in the present
    // one. The round itself is not set back.
    hasAnsweredSinceActivity = false
  }

  for (const event of events) {
    const { kind, data } = event
    if (kind === 'activity') act(event, data)
    else if (kind === 'output_delta') write(event, 'assistant_text', streamedText(data.delta))
    else if (kind === 'reasoning_summary')
      write(event, 'reasoning_summary', streamedText(data.text))
    else if (kind === 'attempt_reset') startOver(data.attempt)
    else if (kind === 'steering') {
      const text = runText(data.message, STEERING_LIMIT)
      if (text) add(event, { kind: 'steering', text })
    }
  }
  return items
}
