/*
 * Builds the rows that sum up a turn's activities. `addActivity` sends each activity through a
 * fixed series of checks, from the most specific outcome down to a handler for its kind, and the
 * first that applies decides its row. All handlers write to one `RowList`, which holds the open
 * group and the keys already told, so the order of activities shapes the result.
 * `namedActivityRows` runs the same path on smaller batches, which keeps calls that name a tool
 * apart.
 */
import { isOperationId } from '@shared/ids/operationId'
import { isUuid } from '@shared/ids/uuid'
import { lastLocalSegment } from '@shared/text/pathSegments'
import { liveActivityText } from './activityMessages'
import type { LiveActivity, LiveActivityKind } from './liveActivity'
import { displayFilename } from './readActivities'
import {
  createRowList,
  type ActivityBubbleRow,
  type AddRow,
  type GroupedText,
  type RowList,
} from './rowList'
import { addMail, addToolCall, searchPrefix } from './toolCallRows'
import { connectorToolCallActivityCopy } from './toolCopy/connectorToolCopy'
import { fileChangeLabel, folderCreationName } from './toolCopy/fileChangeCopy'
import { gmailToolCallActivityCopy } from './toolCopy/gmailToolCopy'
import { localOperationActivityRow } from './toolCopy/localOperationCopy'
import { isNativeOutcomeMarker, nativeTerminalOutcomeRow } from './toolCopy/nativeOutcomes'
import { activityIconKey, isGenericActivityTarget } from './toolCopy/ownToolCopy'

type Activities = readonly LiveActivity[]

const VISIBLE_KINDS: ReadonlySet<LiveActivityKind> = new Set<LiveActivityKind>([
  'warning',
  'reading',
  'search',
  'skill',
  'file_change',
  'tool_call',
  'notification_sent',
])

/**
 * A blank message is allowed only for a tool call that names its tool, since the name can then
 * supply the words. `liveActivityRows` does not apply this filter: there, a kind outside the set,
 * such as `activity`, ends the open group.
 */
export const liveVisibleActivities = (activities: Activities | undefined): Activities =>
  (activities ?? []).filter(
    ({ kind, message, tool }) =>
      VISIBLE_KINDS.has(kind) && (message.trim() || (kind === 'tool_call' && tool?.trim())),
  )

/**
 * The id must have the form of an operation id. A running call without one is not held back or
 * named as a write, and goes on to the ordinary tool rows.
 */
const isRunningOperation = ({ kind, action, operationId }: LiveActivity): boolean =>
  kind === 'tool_call' && action === 'running' && isOperationId(operationId)

/** A read that has not ended has no row: its end has one. */
export const isPendingNativeRead = (activity: LiveActivity): boolean =>
  isRunningOperation(activity) &&
  (activity.tool === 'readDocument' || activity.tool === 'readDocumentByPath')

const COMMITTED_WRITE_TOOLS: ReadonlySet<string> = new Set([
  'createDocument',
  'replaceDocument',
  'editDocument',
  'resolveDocumentConflict',
])

export const isRunningCommittedWrite = (activity: LiveActivity): boolean =>
  isRunningOperation(activity) && COMMITTED_WRITE_TOOLS.has(activity.tool?.trim() ?? '')

/** Tools whose rows name a file or folder, whatever their message says. */
function namedFile(activity: LiveActivity): GroupedText | undefined {
  const { filename = '', path = '' } = activity
  const tool = activity.tool?.trim()
  if (isRunningCommittedWrite(activity)) {
    // Backslashes become slashes first, so a Windows path is split like any other. With a UUID as
    // `filename` and `team/plan.md` as `path`, the label is `plan.md`.
    const name = displayFilename(filename, path.replaceAll('\\', '/'))
    const label = name ?? displayFilename(liveActivityText(activity)) ?? 'file'
    return { iconKey: 'write', prefix: 'Writing', label }
  }
  if (activity.kind === 'tool_call' && tool === 'createDirectory') {
    // Any action other than `created`, or none at all, reads as still creating.
    const prefix = activity.action === 'created' ? 'Created Folder' : 'Creating Folder'
    return { iconKey: 'write', prefix, label: folderCreationName(activity) ?? 'folder' }
  }
  if (tool !== 'localRead') return undefined
  // `||` passes over empty strings as well as missing values: a blank filename yields to the last
  // part of the path, and that to the message.
  const label = filename.trim() || lastLocalSegment(path) || liveActivityText(activity)
  return { iconKey: 'computer', prefix: 'Read', label }
}

/** The operation whose output the deployment keeps. */
const commandId = ({ localOperationId, operationId }: LiveActivity): string | undefined =>
  [localOperationId, operationId].find(isUuid)

function localOperationRow(activity: LiveActivity): ActivityBubbleRow {
  const { tool, command, localOperationState: state } = activity
  const row = localOperationActivityRow(activity)
  // Only a command that reached one of these two states can have output. One that awaits approval
  // keeps its row but gets no id to fetch by.
  const hasRun = tool === 'localRunCommand' && (state === 'succeeded' || state === 'failed')
  return hasRun && command ? { ...row, localOperationId: commandId(activity) } : row
}

function localCommandRow(activity: LiveActivity, command: string): ActivityBubbleRow {
  // Every other action, a missing one included, counts as not run, and the row then carries no id
  // for output.
  if (activity.action !== 'ran')
    return { iconKey: 'computer', label: 'Command Not Run', command, emphasis: true }
  return {
    iconKey: 'computer',
    label: 'Ran Command',
    command,
    emphasis: true,
    localOperationId: commandId(activity),
  }
}

/** Adds the row of a shell command; false for any other activity. */
function addCommand(rows: RowList, activity: LiveActivity): boolean {
  const tool = activity.tool?.trim()
  const { command, operationId } = activity
  // A `runCommand` without its command text is refused here and later reaches `addToolCall`, which
  // gives it a general label.
  if (!command || (tool !== 'localRunCommand' && tool !== 'runCommand')) return false
  // Each local command gets a row, even when its text repeats. A `runCommand` is told once per
  // operation or, lacking an id, once per command text.
  if (tool === 'localRunCommand') rows.add(localCommandRow(activity, command))
  else if (rows.isNew(`analysis-command:${operationId ?? command}`))
    rows.add({ iconKey: 'computer', label: 'Ran Command', command, emphasis: true })
  return true
}

const addNotification: AddRow = (rows, { notificationId, message }) => {
  // Without an id there is nothing to compare, so the notification is added every time.
  if (!notificationId || rows.isNew(`notification:${notificationId}`))
    rows.add({ iconKey: 'bell', label: message })
}

const addRead: AddRow = (rows, activity) => {
  const row = { iconKey: 'read', prefix: 'Read', label: liveActivityText(activity) } as const
  // `isNew` also records the key it is asked about, so it is called only when a row will follow.
  // Reads with the ids 1, 1 and 2 give two rows, even if all name the same file.
  if (!activity.operationId) rows.group(row)
  else if (rows.isNew(`read:${activity.operationId}`)) rows.add(row)
}

const isGenericChange = (activity: LiveActivity): boolean =>
  isGenericActivityTarget(liveActivityText(activity))

const addFileChange: AddRow = (rows, activity, activities) => {
  const isNamed = (other: LiveActivity) => other.kind === 'file_change' && !isGenericChange(other)
  // The whole list is searched, not just what came before, so `Edited document` is dropped whether
  // `Edited plan.md` comes earlier or later. With no named change in the list it is shown.
  if (isGenericChange(activity) && activities.some(isNamed)) return
  const label = liveActivityText(activity)
  const prefix = fileChangeLabel(activity)
  rows.group(
    prefix === 'Deleted'
      ? { iconKey: 'deleted', tone: 'deleted', prefix, label }
      : { iconKey: 'write', prefix, label },
  )
}

const addSearch: AddRow = (rows, activity) => {
  // Mail is tried first because its searches belong in the mail row, wherever they occur, and not
  // in a group with neighbouring searches.
  const mail = gmailToolCallActivityCopy(activity)
  if (mail) return addMail(rows, mail.label)
  const label = liveActivityText(activity)
  rows.group({ iconKey: activityIconKey(activity.tool), prefix: searchPrefix(activity), label })
}

const KIND_ROWS: Readonly<Partial<Record<LiveActivityKind, AddRow>>> = {
  notification_sent: addNotification,
  warning: (rows, activity) =>
    rows.group({ iconKey: 'loomwell', label: liveActivityText(activity) }),
  reading: addRead,
  skill: (rows, activity) =>
    rows.group({ iconKey: 'skill', prefix: 'Read Skill', label: liveActivityText(activity) }),
  file_change: addFileChange,
  search: addSearch,
  tool_call: addToolCall,
}

const addActivity: AddRow = (rows, activity, activities) => {
  if (isNativeOutcomeMarker(activity)) {
    const outcome = nativeTerminalOutcomeRow(activity)
    // The outcome is tested before `isNew`, so a marker that yields no row does not use up the key
    // for a later one that does.
    if (outcome && rows.isNew(`native-terminal:${activity.operationId}`)) rows.add(outcome)
    // A marker ends here even without a row; otherwise the checks below would draw it as an
    // ordinary tool call.
    return
  }
  if (activity.localOperationState) return rows.add(localOperationRow(activity))
  if (isPendingNativeRead(activity)) return
  // This has to precede the handlers by kind, which would label these tools from their message.
  const file = namedFile(activity)
  if (file) return rows.group(file)
  if (addCommand(rows, activity)) return
  // `endGroup` is taken off the list and called on its own, so it must work without `this`.
  const addKind = KIND_ROWS[activity.kind] ?? rows.endGroup
  addKind(rows, activity, activities)
}

/** The rows of a list of activities: neighbours that look alike share one, and nothing is told twice. */
export function liveActivityRows(activities: Activities): readonly ActivityBubbleRow[] {
  // The list is new on each call, so grouping and the check for repeats reach no further than the
  // activities passed in.
  const rows = createRowList()
  for (const activity of activities) addActivity(rows, activity, activities)
  return rows.rows
}

function namedRows(activity: LiveActivity, activities: Activities): readonly ActivityBubbleRow[] {
  // The connector check gets the full list, because a later request can make this one superseded.
  const connector = connectorToolCallActivityCopy(activity, activities)
  if (connector) return connector === 'superseded' ? [] : [connector]
  const { calendarChange, message } = activity
  if (calendarChange) return [{ iconKey: 'calendar', label: message, calendarChange }]
  // The list holds this activity alone, so it can neither join a neighbour nor be dropped as a
  // repeat. A blank message becomes the tool's name, which gives the row something to word.
  return liveActivityRows([
    message.trim() ? activity : { ...activity, message: activity.tool ?? '' },
  ])
}

/** As `liveActivityRows`, but each activity that names a tool has rows of its own. */
export function namedActivityRows(activities: Activities): readonly ActivityBubbleRow[] {
  const rows: ActivityBubbleRow[] = []
  let unnamed: LiveActivity[] = []
  for (const activity of activities) {
    if (!activity.tool?.trim()) {
      unnamed.push(activity)
      continue
    }
    // Waiting unnamed activities are written out before the named one, which keeps the order. Two
    // reads, a named call and a read give one shared row, the call's rows, then another read row.
    rows.push(...liveActivityRows(unnamed), ...namedRows(activity, activities))
    unnamed = []
  }
  return [...rows, ...liveActivityRows(unnamed)]
}
