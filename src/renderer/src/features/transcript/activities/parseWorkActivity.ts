/*
 * Turns loosely shaped records of past work into the `LiveActivity` and `FileChange` values that a
 * transcript draws. Stored payloads enter through `normalizeCanonicalActivity` and other shapes,
 * finished rows included, through `normalizeActivity`; both settle the kind first, then try
 * calendar changes and searches, then require a message, then try local operations, and at last
 * build a read or a plain row. Fields are read in snake case and mostly in camel case as well, so
 * that a row can be normalised again with the same result. Input that cannot be told as a row
 * gives `undefined` instead of an error.
 */
import { lastLocalSegment, lastSegment } from '@shared/text/pathSegments'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import { parseComparisonReference } from '@renderer/services/loomwell/comparisonReference'
import { userFacingActivityMessage } from './activityMessages'
import { isRunningCommittedWrite } from './activityRows'
import { normalizeCalendarTarget } from './calendarTarget'
import { fileChangeAction, fileChangeEntityType, type FileChange } from './fileChange'
import { docsActivityFields, sheetActivityFields } from './googleActivity'
import { LIVE_ACTIVITY_KINDS, type LiveActivity, type LiveActivityKind } from './liveActivity'
import {
  calendarChangeActivity,
  isCalendarProvider,
  isWordedByDeployment,
  searchActivityFromPayload,
} from './parseStreamedActivity'
import { localOperationActivityFromPayload } from './localOperations'
import { liveActivityFromReadActivity, readActivityFromStream } from './readActivities'
import { redactDisplaySecrets } from './secrets'
import { filledList, storedRecords } from './storedFields'
import { MAX_ACTIVITY_TEXT_LENGTH, safeText, stringField, wordKey } from './values'

/** Reasoning and inner steps of an agent: they are never listed among its activities. */
const SUPPRESSED_ACTIVITY_KINDS: ReadonlySet<string> = new Set([
  'chain_of_thought',
  'provider_reasoning',
  'raw_reasoning',
  'reasoning',
  'reasoning_summary',
  'system',
  'thought',
  'thinking',
])

/** What the activities of stored work may be, each with the kind of its row. */
const STORED_TYPES: ReadonlyMap<string, LiveActivityKind> = new Map(
  Object.entries<LiveActivityKind>({
    file_change: 'file_change',
    file_read: 'reading',
    notification_sent: 'notification_sent',
    search: 'search',
    skill: 'skill',
    tool: 'tool_call',
    tool_call: 'tool_call',
    warning: 'warning',
  }),
)

/**
 * `activity` is left out because it is only a wrapper: a record that names nothing more specific
 * must find no kind here and be dropped. The entries below the spread are other names for kinds.
 */
const KINDS: ReadonlyMap<string, LiveActivityKind> = new Map<string, LiveActivityKind>([
  ...LIVE_ACTIVITY_KINDS.filter((kind) => kind !== 'activity').map((kind) => [kind, kind] as const),
  ['file_read', 'reading'],
  ['web_search', 'search'],
  ['tool', 'tool_call'],
  ['writing', 'file_change'],
])

const normalizeActivityKind = (kind: string): LiveActivityKind | undefined =>
  KINDS.get(wordKey(kind))

/**
 * A missing activity counts as suppressed, so callers need no check of their own. The kind is
 * compared as it stands, without `wordKey`.
 */
export const isSuppressedTurnActivity = (activity: LiveActivity | undefined): boolean =>
  !activity || SUPPRESSED_ACTIVITY_KINDS.has(activity.kind)

/**
 * The snake case field wins whenever it is neither null nor undefined; even an empty string there
 * keeps the camel case one from being read.
 */
const operationIdOf = (source: JsonRecord): string | undefined =>
  safeText(source.operation_id ?? source.operationId, 128)

const pathOf = (value: unknown): string | undefined => safeText(value, MAX_ACTIVITY_TEXT_LENGTH)

/**
 * Passes on only bounded fields, and no `count`, so a number can come only from a message such as
 * `read file: 3`.
 */
function normalizeReadActivity(source: JsonRecord, message: string): LiveActivity {
  const operationId = operationIdOf(source)
  const read = readActivityFromStream({
    activity: 'file_read',
    message,
    path: pathOf(source.path),
    filename: pathOf(source.filename),
    operation_id: operationId,
  })
  // With a filename, path or number the message is worded anew: `a.md` gives `Read a.md`.
  // Otherwise the message stays as it is, which also keeps a finished row, having neither filename
  // nor path, from becoming `Read Read a.md`.
  return read && (read.filename || read.path || read.count !== undefined)
    ? liveActivityFromReadActivity(read)
    : { kind: 'reading', message, operationId }
}

/**
 * Both or neither: a server without its tool, or the reverse, yields no fields.
 */
function mcpFields(source: JsonRecord): Pick<LiveActivity, 'mcpServer' | 'mcpTool'> {
  const mcpServer = safeText(source.mcp_server ?? source.mcpServer, 255)
  const mcpTool = safeText(source.mcp_tool ?? source.mcpTool, 128)
  return mcpServer && mcpTool ? { mcpServer, mcpTool } : {}
}

/** As a running turn words it: a message may only repeat the tool's name, or name no file. */
function shownMessage(message: string, source: JsonRecord): string {
  const tool = safeText(source.tool, 120)
  // The message is ignored here, so the row depends on the filename or path being kept for a
  // second pass.
  if (tool === 'localRead') return localFileName(source)
  if (isWordedByDeployment(tool, safeText(source.action, 80))) return message
  return userFacingActivityMessage(tool, message, {
    path: pathOf(source.path),
    sourcePath: pathOf(source.source_path ?? source.sourcePath),
    destinationPath: pathOf(source.destination_path ?? source.destinationPath),
  })
}

/**
 * The filename is shortened as well, since it may hold a whole path. `C:\a\b.txt` gives `b.txt`.
 */
const localFileName = (source: JsonRecord): string =>
  lastLocalSegment(pathOf(source.filename) ?? '') ??
  lastLocalSegment(pathOf(source.path) ?? '') ??
  'file'

function plainActivity(kind: LiveActivityKind, message: string, source: JsonRecord): LiveActivity {
  const tool = safeText(source.tool, 120)
  // Redacted below before it enters the row: `API_KEY=k1 run` becomes `API_KEY=[REDACTED] run`.
  const command = textOf(source.command)
  const provider = source.calendar_provider ?? source.calendarProvider
  const activity: LiveActivity = {
    kind,
    message: shownMessage(message, source),
    notificationId: safeText(source.notification_id ?? source.notificationId, 200),
    tool,
    operationId: operationIdOf(source),
    action: safeText(source.action, 80),
    command: command && redactDisplaySecrets(command),
    ...mcpFields(source),
    ...sheetActivityFields(source),
    ...docsActivityFields(source),
    calendarTarget: normalizeCalendarTarget(source.calendar_target ?? source.calendarTarget),
    calendarProvider: isCalendarProvider(provider) ? provider : undefined,
  }
  // Asked only once the activity is built, because the check reads its fields. Other tools lose
  // their path: `createDirectory` keeps `a`, a tool called `other` does not.
  return isNamedByFile(activity)
    ? { ...activity, path: pathOf(source.path), filename: pathOf(source.filename) }
    : activity
}

/** Whether the activity's row names a file or folder, whatever its message says. */
const isNamedByFile = (activity: LiveActivity): boolean =>
  activity.tool === 'createDirectory' ||
  activity.tool === 'localRead' ||
  isRunningCommittedWrite(activity)

/**
 * A named recipient takes precedence over the stored message; a notification without one falls
 * back to that message.
 */
function canonicalMessage(kind: LiveActivityKind, payload: JsonRecord): string | undefined {
  const recipient = kind === 'notification_sent' ? safeText(payload.recipient_name, 255) : undefined
  return recipient
    ? `Notification sent to ${recipient}`
    : safeText(payload.message, MAX_ACTIVITY_TEXT_LENGTH)
}

/** The activity that the `payload` of a stored work item tells of. */
export function normalizeCanonicalActivity(payload: JsonRecord): LiveActivity | undefined {
  const type = wordKey(payload.type)
  const kind = STORED_TYPES.get(type)
  // Reasoning needs no check of its own here, as its types are not in the map.
  if (!kind) return undefined
  // Must come before the message is required: a calendar change may have none and is worded from
  // its title and action.
  const whole = calendarChangeActivity(payload) ?? searchActivityFromPayload(payload, type)
  if (whole) return whole
  const message = canonicalMessage(kind, payload)
  if (!message) return undefined
  const operation = localOperationActivityFromPayload(payload)
  if (operation) return operation
  return kind === 'reading'
    ? normalizeReadActivity(payload, message)
    : plainActivity(kind, message, payload)
}

function flattenedKind(activity: JsonRecord): LiveActivityKind | undefined {
  const type = activity.activity ?? activity.type
  // `{ kind: 'activity', activity: 'Writing' }` is read as `writing` and becomes a file change.
  // Any other kind wins over the type.
  const kind = wordKey(activity.kind === 'activity' ? type : (activity.kind ?? type))
  return SUPPRESSED_ACTIVITY_KINDS.has(kind) ? undefined : normalizeActivityKind(kind)
}

/** What only a `LiveActivity` tells: a work history may be normalised again on its way to the screen. */
const keptFields = (activity: JsonRecord): Partial<LiveActivity> => ({
  connectorLabel: safeText(activity.connectorLabel, 255),
  connectorOperationId: safeText(activity.connectorOperationId, 128),
})

/** An activity in any other shape: stored without a payload, or as a `LiveActivity` already. */
export function normalizeActivity(value: unknown): LiveActivity | undefined {
  if (!isRecord(value)) return undefined
  const kind = flattenedKind(value)
  if (!kind) return undefined
  // The finished row's `calendarChange` is handed over under its payload name, so that the same
  // code rebuilds the row.
  const whole =
    calendarChangeActivity({ tool: value.tool, calendar_change: value.calendarChange }) ??
    searchActivityFromPayload(value)
  if (whole) return whole
  const message = safeText(
    value.message ?? value.label ?? value.summary ?? value.display_text,
    MAX_ACTIVITY_TEXT_LENGTH,
  )
  if (!message) return undefined
  const operation = localOperationActivityFromPayload(value)
  if (operation) return operation
  // Only plain rows get the connector fields back; `plainActivity` does not copy them.
  return kind === 'reading'
    ? normalizeReadActivity(value, message)
    : { ...plainActivity(kind, message, value), ...keptFields(value) }
}

/**
 * A stated entity comes first, then the type unless it is just `file_change`, and only then one
 * derived from the change and its content type. So `{ type: 'file_change', kind: 'folder' }` is a
 * `folder`.
 */
function changedEntityType(change: JsonRecord, contentType: string | undefined) {
  const type = safeText(change.type, 80)
  return (
    safeText(change.entity_type ?? change.entityType ?? change.kind, 80) ??
    (type === 'file_change' ? undefined : type) ??
    safeText(fileChangeEntityType(change, contentType), 80)
  )
}

function normalizeFileChange(change: JsonRecord): FileChange | undefined {
  // A change that states only its destination is listed under that; one with neither is dropped.
  const path = pathOf(change.path ?? change.destination_path ?? change.destinationPath)
  if (!path) return undefined
  const contentType = safeText(change.content_type ?? change.contentType, 160)
  const comparisonRef = parseComparisonReference(change.comparison_ref ?? change.comparisonRef)
  return {
    action: fileChangeAction(stringField(change.action)),
    path,
    filename: safeText(change.filename, 500) ?? lastSegment(path) ?? path,
    displayTitle: safeText(change.display_title ?? change.displayTitle, 500),
    sourcePath: pathOf(change.source_path ?? change.sourcePath),
    destinationPath: pathOf(change.destination_path ?? change.destinationPath),
    type: changedEntityType(change, contentType),
    contentType,
    trashEntryId: safeText(change.trash_entry_id ?? change.trashEntryId, 200),
    comparisonRef,
    operationId: operationIdOf(change) ?? comparisonRef?.after_revision,
  }
}

/**
 * `?? []` makes `flatMap` skip changes without a path. If none remain the result is `undefined`,
 * so callers never get an empty list.
 */
export const normalizeFileChanges = (changes: unknown): readonly FileChange[] | undefined =>
  filledList(storedRecords(changes).flatMap((change) => normalizeFileChange(change) ?? []))
