/*
 * Chooses the single line that says what a running turn is doing, from its visible activities and
 * its phase. The checks in `liveProgressLabel` run from most to least urgent: a pending local
 * operation, a warning, the phase, a local operation that is latest, and finally the kind of the
 * latest activity. Tool calls go through an ordered list of wordings, where the first to return a
 * text wins and `unknownTool` catches the rest.
 */
import type { LiveTurnPhase } from '../chatMessage'
import { isRunningCommittedWrite, liveVisibleActivities } from './activityRows'
import { isDriveSearchTool } from './googleActivity'
import type { LiveActivity, LocalOperationState } from './liveActivity'
import { folderCreationLabel } from './toolCopy/fileChangeCopy'
import {
  gmailSearchActivityCopy,
  gmailToolCallActivityCopy,
  isNativeGmailActivityTool,
} from './toolCopy/gmailToolCopy'
import { docsActivityCopy, sheetActionLabel } from './toolCopy/googleToolCopy'
import { localOperationProgressLabel } from './toolCopy/localOperationCopy'
import { mcpToolCallHeaderLabel } from './toolCopy/mcpToolCopy'
import { emailDraftToolCallActivityCopy, isAnalysisExecActivity } from './toolCopy/ownToolCopy'
import { microsoftToolProgressLabel } from './toolCopy/providerToolCopy'
import { subagentToolCallHeaderLabel } from './toolCopy/subagentToolCopy'
import { toolboxToolCallHeaderLabel } from './toolCopy/toolboxToolCopy'
import { workflowToolProgressLabel } from './toolCopy/workflowToolCopy'

type Activities = readonly LiveActivity[]
/**
 * Returning `undefined` means that the tool is not this wording's concern and the next one is
 * asked.
 */
type Wording = (activity: LiveActivity, activities: Activities) => string | undefined

const SEARCHING = 'Searching in Loomwell'

/**
 * The type admits `undefined` so that activities without a local operation can be looked up
 * directly; they are never found.
 */
const PENDING_STATES: ReadonlySet<LocalOperationState | undefined> = new Set<LocalOperationState>([
  'awaiting_approval',
  'approved',
  'queued',
  'running',
])

const TOOL_LABELS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    listDirectory: 'Searching',
    listTree: 'Searching',
    loomwell_knowledge_tree: 'Searching',
    readDocument: 'Reading',
    readDocumentByPath: 'Reading',
  }),
)

/**
 * Once the search has ended the turn still runs, so it says `Working`. Returning `undefined` there
 * would instead let later wordings describe a search that is over.
 */
function driveSearch({ tool, action }: LiveActivity): string | undefined {
  if (!isDriveSearchTool(tool?.trim())) return undefined
  return action === 'completed' || action === 'unconfirmed' ? 'Working' : 'Searching Google Drive'
}

function mailSearch(activity: LiveActivity): string | undefined {
  const copy = gmailSearchActivityCopy(activity)
  return copy && `${copy.prefix} ${copy.label}`
}

function mailTool(activity: LiveActivity): string | undefined {
  // Without an action there is no phase to word, so the call is left to the wordings after it.
  const isPhased = activity.action && isNativeGmailActivityTool(activity.tool ?? '')
  const copy = isPhased ? gmailToolCallActivityCopy(activity) : undefined
  return copy && `${copy.label} in Gmail`
}

/**
 * Any action other than `ran` or `not_run`, a missing one included, counts as still running.
 */
function localCommand({ tool, action }: LiveActivity): string | undefined {
  if (tool?.trim() !== 'localRunCommand') return undefined
  if (action === 'ran') return 'Ran Command'
  return action === 'not_run' ? 'Command Not Run' : 'Running Command'
}

function newFolder(activity: LiveActivity): string | undefined {
  if (activity.tool?.trim() !== 'createDirectory') return undefined
  return activity.action === 'created' ? 'Working' : folderCreationLabel(activity)
}

/** The first to know a tool words it. */
const TOOL_WORDINGS: readonly Wording[] = [
  ({ tool }) => TOOL_LABELS.get(tool?.trim() ?? ''),
  (activity) => (isRunningCommittedWrite(activity) ? 'Writing file' : undefined),
  driveSearch,
  microsoftToolProgressLabel,
  mailSearch,
  mailTool,
  (activity) => docsActivityCopy(activity)?.prefix,
  sheetActionLabel,
  workflowToolProgressLabel,
  localCommand,
  newFolder,
  (activity) => (isAnalysisExecActivity(activity) ? 'Computing' : undefined),
  toolboxToolCallHeaderLabel,
  (_activity, activities) => subagentToolCallHeaderLabel(activities),
  mcpToolCallHeaderLabel,
  (activity) => emailDraftToolCallActivityCopy(activity)?.label,
]

function unknownTool(activity: LiveActivity): string {
  const message = activity.message.trim()
  const tool = activity.tool?.trim()
  // Matches an empty message, `Using tool` and `using tools` in any case, none of which says more
  // than the tool's name does.
  if (tool && /^(?:using tools?)?$/i.test(message)) return `Using tool: ${tool}`
  // A bare path says nothing about what is being done with it.
  if (message && message === activity.path?.trim()) return 'Working'
  return message || 'Using tool'
}

function toolLabel(activity: LiveActivity, activities: Activities): string {
  for (const wording of TOOL_WORDINGS) {
    const label = wording(activity, activities)
    // An empty label is passed over like a missing one, so the line is not left blank by a
    // wording.
    if (label) return label
  }
  return unknownTool(activity)
}

/** An operation on the user's computer that has not ended, if there is one. */
export function pendingOperationLabel(activities: Activities = []): string | undefined {
  // Searches from the end, so among several pending operations the newest is told, even if other
  // activities came after it.
  const pending = activities.findLast(({ localOperationState }) =>
    PENDING_STATES.has(localOperationState),
  )
  return pending && localOperationProgressLabel(pending)
}

/** What a running turn does right now, in one line. */
export function liveProgressLabel(
  liveActivities: Activities | undefined,
  phase: LiveTurnPhase | undefined,
): string {
  const activities = liveVisibleActivities(liveActivities)
  // It may wait for the user, so it is told before all else.
  const operation = pendingOperationLabel(activities)
  if (operation) return operation
  // Undefined for an empty list; the optional chaining below then ends in the default label.
  const latest = activities.at(-1)
  if (latest?.kind === 'warning') return latest.message || SEARCHING
  // Any phase ends the choice here, so the kinds below are worded only while no phase is given. A
  // phase other than `thinking` reads as `Responding`.
  if (phase) return phase === 'thinking' ? 'Thinking' : 'Responding'
  // Pending operations normally returned above, so this mostly words one that has ended, such as a
  // denied or failed one.
  if (latest?.localOperationState) return localOperationProgressLabel(latest) ?? SEARCHING
  switch (latest?.kind) {
    case 'reading':
      return 'Reading'
    case 'skill':
      return 'Reading skill'
    case 'search':
      return 'Searching'
    case 'file_change':
      return latest.action === 'deleted' ? 'Deleting file' : 'Writing file'
    case 'tool_call':
      // The whole list goes along because the wording for subagents is made from all activities,
      // not just the latest.
      return toolLabel(latest, activities)
    default:
      return SEARCHING
  }
}
