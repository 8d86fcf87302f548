/*
 * Adds one tool call activity to a list of rows. `addToolCall` asks a fixed chain of wordings and
 * stops at the first that knows the activity; `ownTool` at the end words whatever is left. Most
 * wordings give a text for `rows.group`, while mail, computing and tool server calls go through
 * `rows.collect` under a common name, and notes through `rows.add`. The order of the chain is part
 * of the behaviour, since several wordings would accept the same activity. The `RowList` that is
 * passed along is the only state that changes.
 */
import { liveActivityText } from './activityMessages'
import type { LiveActivity } from './liveActivity'
import type { AddRow, GroupedText, RowList } from './rowList'
import {
  calendarActionActivityCopy,
  calendarToolCallActivityCopy,
} from './toolCopy/calendarToolCopy'
import { gmailSearchActivityCopy, gmailToolCallActivityCopy } from './toolCopy/gmailToolCopy'
import {
  docsActivityCopy,
  driveSearchActivityCopy,
  sheetActivityCopy,
} from './toolCopy/googleToolCopy'
import { mcpToolCallActivityCopy } from './toolCopy/mcpToolCopy'
import {
  activityIconKey,
  builtinToolCallActivityCopy,
  conversationNoteToolCallActivityCopy,
  isAnalysisExecActivity,
  loomwellPeopleTools,
  loomwellRegistryLookupTools,
  loomwellToolCallCopy,
  loomwellToolCallIconKey,
  normalizeActivityText,
  notificationToolCallActivityCopy,
  REGISTRY_LOOKUP_LABEL,
  searchLikeToolCallText,
} from './toolCopy/ownToolCopy'
import { externalToolCallActivityCopy } from './toolCopy/providerToolCopy'
import { subagentToolCallActivityCopy } from './toolCopy/subagentToolCopy'
import { toolboxToolCallActivityCopy } from './toolCopy/toolboxToolCopy'
import {
  supersededWorkflowActivity,
  workflowToolCallActivityCopy,
} from './toolCopy/workflowToolCopy'

/**
 * Gives undefined for an activity it does not know, which hands that activity to the next wording
 * in the chain.
 */
type Grouping = (activity: LiveActivity) => GroupedText | undefined

const SEARCH_PREFIXES = {
  failed: 'Search failed for',
  succeeded: 'Searched',
  running: 'Searching',
} as const

/**
 * Without a `searchState` the message decides: "Searched invoices" gives "Searched", and any other
 * text gives "Searching". A failure is therefore told only by `searchState`.
 */
export const searchPrefix = ({ searchState, message }: LiveActivity): string =>
  SEARCH_PREFIXES[searchState ?? (/^searched\b/i.test(message) ? 'succeeded' : 'running')]

/** All mail work of a list shares one row. */
export function addMail(rows: RowList, label: string): void {
  // A label that normalizes to nothing has no key and adds no row.
  const key = normalizeActivityText(label)
  if (key)
    rows.collect('gmail', `gmail:${key}`, {
      iconKey: 'gmail',
      prefix: 'Gmail',
      label,
      emphasis: true,
    })
}

/** All work of one tool server shares one row; false when the activity is none of it. */
function addServerCall(rows: RowList, activity: LiveActivity): boolean {
  // Called twice by `addToolCall`: early for an activity that names both server and tool, and
  // again at the end for one that nothing else has worded.
  const copy = mcpToolCallActivityCopy(activity)
  if (!copy) return false
  const name = `mcp:${copy.prefix}`
  // The copy is spread last, so an icon of its own replaces `zap`.
  rows.collect(name, `${name}:${normalizeActivityText(copy.label)}`, { iconKey: 'zap', ...copy })
  return true
}

/**
 * True for a repeated note as well: it adds no row, but the caller must still stop, or a later
 * wording would show it as another kind of call.
 */
function addNote(rows: RowList, activity: LiveActivity): boolean {
  const note = conversationNoteToolCallActivityCopy(activity)
  // A note without an operation id cannot be recognized as a repeat, so it is added each time.
  if (note && (!activity.operationId || rows.isNew(`note:${activity.operationId}`))) rows.add(note)
  return note !== undefined
}

const addComputing: AddRow = (rows, activity) => {
  // The label goes into the key as it is, not normalized, so texts that differ only in case have
  // different keys.
  const label = activity.message.trim() || 'computing'
  rows.collect('computing', `computing:${label}`, {
    iconKey: 'computer',
    prefix: 'Computing',
    label,
  })
}

/** A deletion or copy, told by its tool or by how its message begins. */
function pathTarget(activity: LiveActivity, tool: string, leadIn: RegExp): string | undefined {
  // Either sign is enough: "Deleted notes/a.md" gives "notes/a.md" whatever the tool is. A message
  // that is nothing but the lead-in leaves an empty text, and `liveActivityText` takes over.
  if (activity.tool?.trim() !== tool && !leadIn.test(activity.message)) return undefined
  return activity.message.replace(leadIn, '').trim() || liveActivityText(activity)
}

function deletion(activity: LiveActivity): GroupedText | undefined {
  const label = pathTarget(activity, 'deletePath', /^deleted\s+/i)
  return label ? { iconKey: 'deleted', prefix: 'Deleted', tone: 'deleted', label } : undefined
}

function copying(activity: LiveActivity): GroupedText | undefined {
  const label = pathTarget(activity, 'copyPath', /^copied\s+/i)
  return label ? { iconKey: 'write', prefix: 'Copied', label } : undefined
}

function searching(activity: LiveActivity): GroupedText | undefined {
  const label = searchLikeToolCallText(activity)
  return label
    ? { iconKey: activityIconKey(activity.tool), prefix: searchPrefix(activity), label }
    : undefined
}

function googleDoc(activity: LiveActivity): GroupedText | undefined {
  // The document copy comes without an icon, so it is added here.
  const copy = docsActivityCopy(activity)
  return copy && { iconKey: 'googleDocs', ...copy }
}

/** A provider's calls may be worded in several ways; they are told once all the same. */
function external(activity: LiveActivity): GroupedText | undefined {
  const copy = externalToolCallActivityCopy(activity)
  return copy && { iconKey: copy.iconKey, label: copy.label, emphasis: true, key: copy.matchedBy }
}

/** Different tools may read alike: each is told. */
const byTool =
  (copyOf: Grouping): Grouping =>
  (activity) => {
    const copy = copyOf(activity)
    // The tool's name in the key keeps two tools with the same label apart; the label in it keeps
    // two calls of one tool with different labels apart.
    return copy && { ...copy, key: `${activity.tool}:${copy.label}` }
  }

function colleague(activity: LiveActivity): GroupedText | undefined {
  const tool = activity.tool?.trim() ?? ''
  // Asked first, so a tool found in both sets gets the fixed label and not the activity's text.
  if (loomwellRegistryLookupTools.has(tool))
    return { iconKey: 'person', label: REGISTRY_LOOKUP_LABEL }
  return loomwellPeopleTools.has(tool)
    ? { iconKey: 'person', label: liveActivityText(activity) }
    : undefined
}

/** The first to know an activity words it. */
const BEFORE_MAIL: readonly Grouping[] = [gmailSearchActivityCopy, searching, deletion, copying]
const AFTER_MAIL: readonly Grouping[] = [
  driveSearchActivityCopy,
  googleDoc,
  sheetActivityCopy,
  external,
  byTool(subagentToolCallActivityCopy),
  byTool(calendarActionActivityCopy),
  byTool(calendarToolCallActivityCopy),
  builtinToolCallActivityCopy,
  byTool(toolboxToolCallActivityCopy),
  notificationToolCallActivityCopy,
  colleague,
]

/**
 * Later wordings are not asked once one has answered, so a more specific wording must stand before
 * a more general one.
 */
function firstGrouping(groupings: readonly Grouping[], activity: LiveActivity) {
  for (const grouping of groupings) {
    const text = grouping(activity)
    if (text) return text
  }
  return undefined
}

/**
 * Has an answer for any activity, which is why it can only stand last.
 */
function ownTool(activity: LiveActivity): GroupedText {
  const tool = activity.tool?.trim() ?? ''
  const label = liveActivityText(activity)
  return loomwellToolCallCopy.get(tool) ?? { iconKey: loomwellToolCallIconKey(tool), label }
}

export const addToolCall: AddRow = (rows, activity, activities) => {
  // Both names must be there; if the server wording still finds nothing, the activity goes on down
  // the chain.
  const isServerCall = activity.mcpServer?.trim() && activity.mcpTool?.trim()
  if (isServerCall && addServerCall(rows, activity)) return
  if (addNote(rows, activity)) return
  const workflow = workflowToolCallActivityCopy(activity)
  if (workflow) {
    // Found by identity, so the activity must be the very object that is in the list, not a copy.
    const position = activities.indexOf(activity)
    if (!supersededWorkflowActivity(activity, activities, position)) rows.group(workflow)
    // Also reached when the activity is superseded: it then leaves no row, and no later wording
    // may pick it up.
    return
  }
  if (isAnalysisExecActivity(activity)) return addComputing(rows, activity, activities)
  const early = firstGrouping(BEFORE_MAIL, activity)
  if (early) return rows.group(early)
  // Stands after `BEFORE_MAIL`, because this wording accepts the Gmail search tool too and would
  // put a search that names its query into the shared mail row.
  const mail = gmailToolCallActivityCopy(activity)
  if (mail) return addMail(rows, mail.label)
  const late = firstGrouping(AFTER_MAIL, activity)
  if (late) return rows.group(late)
  if (!addServerCall(rows, activity)) rows.group(ownTool(activity))
}
