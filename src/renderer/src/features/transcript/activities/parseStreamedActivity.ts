/*
 * Turns one reported payload into at most one activity row. liveActivityFromStream tries the
 * special readings first and the general tool call last; a reader that does not recognise a
 * payload returns undefined, which passes it on. Text from the payload is masked before it becomes
 * a row's message or command. The readers for searches and connection requests also serve stored
 * activities, which call them directly.
 */
import { isOperationId } from '@shared/ids/operationId'
import { filledText, having, oneOf } from '@shared/json/checks'
import { isRecord, textOf } from '@shared/json/records'
import { parseComparisonReference } from '@renderer/services/loomwell/comparisonReference'
import { userFacingActivityMessage } from './activityMessages'
import type { ActivityPayload } from './activityPayload'
import { docsActivityFields, isDriveSearchTool, sheetActivityFields } from './googleActivity'
import {
  LIVE_ACTIVITY_KINDS,
  type CalendarChange,
  type LiveActivity,
  type LiveActivityKind,
} from './liveActivity'
import { localOperationActivityFromPayload } from './localOperations'
import { isPhasedConnectorTool } from './nativeToolCalls'
import { readActivityFromStream } from './readActivities'
import { redactDisplaySecrets } from './secrets'
import { trimmedText } from './values'

const isSearchState = oneOf(['running', 'succeeded', 'failed'])
export const isCalendarProvider = oneOf(['google', 'microsoft'])
/**
 * These four members are required; the optional ones, such as the title and the times, are kept as
 * they were sent.
 */
const isCalendarChange = having({
  event_id: filledText,
  operation_id: filledText,
  provider: isCalendarProvider,
  action: oneOf(['created', 'updated', 'deleted', 'responded']),
})

/**
 * Each kind maps to itself, and two further names are led to kinds of the list.
 */
const KINDS: ReadonlyMap<string, LiveActivityKind> = new Map<string, LiveActivityKind>([
  ...LIVE_ACTIVITY_KINDS.map((kind) => [kind, kind] as const),
  ['web_search', 'search'],
  ['writing', 'file_change'],
])

/**
 * Case and outer spaces are ignored, so " Web_Search " is a search, while an unknown name such as
 * "pondering" becomes "activity".
 */
const liveActivityKind = (kind: unknown): LiveActivityKind =>
  KINDS.get(trimmedText(kind).toLowerCase()) ?? 'activity'

/** A member that names something: an empty text names nothing. */
const nameOf = (value: unknown): string | undefined => textOf(value) || undefined

/** A change that the calendar's provider has confirmed; only stored activities carry one. */
export function calendarChangeActivity(payload: ActivityPayload): LiveActivity | undefined {
  // A change with an empty event id fails the check, and the stream then reads the payload as an
  // ordinary call.
  if (!isCalendarChange(payload.calendar_change)) return undefined
  const change: CalendarChange = payload.calendar_change
  // The action is fixed to "confirmed" and the operation id is taken from the change, whatever the
  // payload says beside it.
  return {
    kind: 'tool_call',
    message: redactDisplaySecrets(`Calendar event ${change.action}: ${change.title ?? ''}`),
    tool: nameOf(payload.tool),
    action: 'confirmed',
    operationId: change.operation_id,
    calendarChange: change,
  }
}

function notificationActivity(payload: ActivityPayload): LiveActivity {
  const recipient = trimmedText(payload.recipient_name) || 'teammate'
  return {
    kind: 'notification_sent',
    message: redactDisplaySecrets(`Notification sent to ${recipient}`),
    notificationId: trimmedText(payload.notification_id) || undefined,
  }
}

/** An agent's request that the user connect an application. */
export function connectorRequestActivity(label: unknown, operationId: unknown): LiveActivity {
  // Masked before it is used twice, as the label and inside the message, so the message needs no
  // masking of its own.
  const connectorLabel = redactDisplaySecrets(trimmedText(label)) || 'app'
  return {
    kind: 'tool_call',
    message: `Requested ${connectorLabel} connection`,
    tool: 'requestConnection',
    connectorLabel,
    connectorOperationId: nameOf(operationId),
  }
}

/**
 * The caller may state the type, as the reader of stored activities does; otherwise `activity`
 * goes before `type`, and a payload with neither is tried as a search.
 */
export function searchActivityFromPayload(
  payload: ActivityPayload,
  type: unknown = payload.activity ?? payload.type ?? 'search',
): LiveActivity | undefined {
  const { tool } = payload
  const message = textOf(payload.message)
  // The snake_case or short member goes first and the camelCase one fills in when it is missing.
  const state = payload.state ?? payload.searchState
  const operationId = payload.operation_id ?? payload.operationId
  if (tool !== 'web_search' && tool !== 'searchDocuments') return undefined
  // A search is tracked just when its state and its id are both valid. One that is "queued" is
  // refused here, and toolActivity then gives it a row without a searchState.
  if (type !== 'search' || !isSearchState(state) || !isOperationId(operationId)) return undefined
  // Trimming serves the test alone: "tides " keeps its trailing space in the row, whereas
  // toolActivity would drop it.
  if (!message?.trim()) return undefined
  return {
    kind: 'search',
    message: redactDisplaySecrets(message),
    tool,
    operationId,
    searchState: state,
  }
}

/** Whether an activity's message is already worded for people, by the deployment. */
export const isWordedByDeployment = (
  tool: string | undefined,
  action: string | undefined,
): boolean => Boolean(action) && (tool === 'searchGoogleMailMessages' || isDriveSearchTool(tool))

/**
 * Takes whatever the special readers have left, and reads names through nameOf so that empty texts
 * do not end up in the row.
 */
function toolActivity(payload: ActivityPayload): LiveActivity | undefined {
  const text = textOf(payload.message) ?? ''
  const tool = nameOf(payload.tool)
  const action = nameOf(payload.action)
  const path = nameOf(payload.path)
  const sourcePath = nameOf(payload.source_path)
  const destinationPath = nameOf(payload.destination_path)
  const message = isWordedByDeployment(tool, action)
    ? text.trim()
    : userFacingActivityMessage(tool, text, { path, sourcePath, destinationPath }).trim()
  // Checked after the wording, because a tool with an empty message may still be worded from its
  // paths: createDirectory with "team/q1" gives "Created team/q1".
  if (!message) return undefined
  const command = nameOf(payload.command)
  const provider = payload.calendar_provider
  // The call id is kept for tools that report in phases, where it ties the outcome to the earlier
  // "running"; for other tools localCallId stays undefined.
  return {
    kind: liveActivityKind(payload.activity),
    message: redactDisplaySecrets(message),
    tool,
    ...sheetActivityFields(payload),
    ...docsActivityFields(payload),
    ...mcpFields(payload),
    localCallId: tool && isPhasedConnectorTool(tool) ? nameOf(payload.call_id) : undefined,
    operationId: nameOf(payload.operation_id),
    path,
    comparisonRef: parseComparisonReference(payload.comparison_ref),
    filename: nameOf(payload.filename),
    command: command && redactDisplaySecrets(command),
    destinationPath,
    sourcePath,
    entityType: nameOf(payload.entity_type),
    trashEntryId: nameOf(payload.trash_entry_id),
    calendarTarget: isRecord(payload.calendar_target) ? payload.calendar_target : undefined,
    calendarProvider: isCalendarProvider(provider) ? provider : undefined,
    action,
  }
}

/**
 * Both names or neither: a server with a blank tool gives an empty object, which adds nothing when
 * it is spread into the row.
 */
function mcpFields(payload: ActivityPayload): Pick<LiveActivity, 'mcpServer' | 'mcpTool'> {
  const mcpServer = trimmedText(payload.mcp_server)
  const mcpTool = trimmedText(payload.mcp_tool)
  return mcpServer && mcpTool ? { mcpServer, mcpTool } : {}
}

/** The row of a reported activity; none for a read, which has a record of its own. */
export function liveActivityFromStream(payload: ActivityPayload): LiveActivity | undefined {
  // Goes first so that a confirmed change gets its row whatever activity, message or count comes
  // with it.
  const change = calendarChangeActivity(payload)
  if (change) return change
  // Must precede the readers below: a payload with a count is a read even if it calls itself a
  // tool_call, and toolActivity would give it a second record as a row.
  if (readActivityFromStream(payload)) return undefined
  if (payload.activity === 'notification_sent') return notificationActivity(payload)
  if (payload.activity === 'connector_connection_request')
    return connectorRequestActivity(payload.label, payload.operation_id)
  // toolActivity has to be last, since it accepts nearly any payload with a message and would hide
  // the states of searches and local operations.
  return (
    searchActivityFromPayload(payload) ??
    localOperationActivityFromPayload(payload) ??
    toolActivity(payload)
  )
}

/**
 * The time is handed in by the caller, so equal arguments give equal rows.
 */
export const liveActivityFromWarning = (
  warning: { message: string },
  nowMs: number,
): LiveActivity => ({
  kind: 'warning',
  message: redactDisplaySecrets(warning.message),
  createdAtMs: nowMs,
})
