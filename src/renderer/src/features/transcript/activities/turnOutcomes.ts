/*
 * Reads the outcomes of a turn out of its stored activities: notifications, schedule changes,
 * restore proposals and connection requests. Each exported reader picks the records of its own
 * type and passes them to a function that checks and fills the fields, or gives undefined to drop
 * the record. Where an id repeats, the last schedule change stands, but the first record of the
 * other three kinds. The two merging helpers return lists and leave those passed in unchanged.
 */
import { oneOf } from '@shared/json/checks'
import { isRecord, type JsonRecord } from '@shared/json/records'
import { lastSegment } from '@shared/text/pathSegments'
import { filledList, storedActivityType, storedRecords, storedText } from './storedFields'
import { finiteNumber, trimmedText } from './values'

/** A notification that an agent sent to a teammate. */
export interface NotificationSent {
  notificationId: string
  recipientName: string
  createdAt: string
  scheduled: boolean
  scheduledFor: string | null
  body: string
  priority: 'high' | 'normal'
}

/**
 * One list serves both the type below and the check at run time, so a new action is added here
 * alone.
 */
const SCHEDULE_CHANGE_ACTIONS = ['created', 'updated', 'cancelled', 'restored'] as const
type ScheduleChangeAction = (typeof SCHEDULE_CHANGE_ACTIONS)[number]

/** A schedule that an agent created or changed. */
export interface ScheduleChange {
  scheduleId: string
  action: ScheduleChangeAction
  title: string
  kind: 'recurring' | 'one_shot'
  /**
   * 'scheduled' also stands for a missing or unknown stored status.
   */
  status: 'active' | 'cancelled' | 'completed' | 'scheduled'
  timezone: string
  nextRun: string | null
  /** As stored. */
  recurrence: JsonRecord | readonly unknown[] | null
}

/** An agent's proposal to restore an earlier version of a document, for the user to confirm. */
export interface DocumentVersionRestoreRequest {
  requestId: string
  documentId: string
  /** The revision that the document must still have. */
  proposalRevision: string
  path: string
  title: string
  /** The version to restore. */
  seq: number
  versionCreatedAt: string
}

/** An agent's request that the user connect an application. */
export interface ConnectorConnectionRequest {
  requestId: string
  connectorKey: string
  label: string
  connectKind: string
  reason: string
  statusAtRequest: string
  /** The section of the personal settings in which it is connected. */
  settingsSection: string
}

/** What each activity of one type tells; the first to name a key wins. */
function firstOfEachKey<T>(
  activities: unknown,
  type: string,
  read: (activity: JsonRecord) => T | undefined,
  keyOf: (value: T) => string,
): readonly T[] | undefined {
  // A Map keeps insertion order, so the values come out in the order in which their keys first
  // appeared.
  const values = new Map<string, T>()
  for (const activity of storedRecords(activities)) {
    // The type is checked before reading, so the read functions never see a record of another
    // type.
    const value = storedActivityType(activity) === type ? read(activity) : undefined
    if (value && !values.has(keyOf(value))) values.set(keyOf(value), value)
  }
  return filledList([...values.values()])
}

function notificationSent(activity: JsonRecord): NotificationSent | undefined {
  const notificationId = storedText(activity.notification_id)
  if (!notificationId) return undefined
  // Only the id is required. A missing recipient reads 'teammate', and any priority but 'high'
  // becomes 'normal'.
  return {
    notificationId,
    recipientName: storedText(activity.recipient_name) ?? 'teammate',
    createdAt: trimmedText(activity.created_at),
    scheduled: Boolean(activity.scheduled),
    scheduledFor: storedText(activity.scheduled_for) ?? null,
    body: trimmedText(activity.body),
    priority: activity.priority === 'high' ? 'high' : 'normal',
  }
}

export const notificationSentsFromActivities = (activities: unknown) =>
  firstOfEachKey(activities, 'notification_sent', notificationSent, (sent) => sent.notificationId)

const isScheduleAction = oneOf(SCHEDULE_CHANGE_ACTIONS)
/**
 * 'scheduled' is not listed, yet comes out unchanged, because the fallback in scheduleChange is
 * that very word.
 */
const isScheduleStatus = oneOf(['active', 'cancelled', 'completed'])
const isRecurrence = (value: unknown): value is JsonRecord | readonly unknown[] =>
  isRecord(value) || Array.isArray(value)

function scheduleChange(activity: JsonRecord): ScheduleChange | undefined {
  const scheduleId = storedText(activity.schedule_id)
  if (!scheduleId) return undefined
  // An unknown action becomes 'updated' rather than costing the whole record, for only the
  // schedule's id is required.
  const action = trimmedText(activity.action)
  const status = trimmedText(activity.status)
  return {
    scheduleId,
    action: isScheduleAction(action) ? action : 'updated',
    title: trimmedText(activity.title),
    kind: activity.kind === 'recurring' ? 'recurring' : 'one_shot',
    status: isScheduleStatus(status) ? status : 'scheduled',
    timezone: storedText(activity.timezone) ?? 'UTC',
    nextRun: storedText(activity.next_run) ?? null,
    recurrence: isRecurrence(activity.recurrence) ? activity.recurrence : null,
  }
}

/** A later change of a schedule takes the place of the earlier one. */
export function upsertScheduleChange(
  changes: readonly ScheduleChange[] = [],
  change: ScheduleChange,
): readonly ScheduleChange[] {
  const index = changes.findIndex((held) => held.scheduleId === change.scheduleId)
  // The new change takes over the position of the held one, in a copy of the list. With s1 and s2
  // held, a change of s1 still comes first.
  return index < 0 ? [...changes, change] : changes.with(index, change)
}

/**
 * A record without an id turns into an empty list, which flatMap drops. The rest are folded in
 * stored order, so 'created' and then 'cancelled' for one schedule leave a single entry,
 * 'cancelled'.
 */
export const scheduleChangesFromActivities = (activities: unknown) =>
  filledList(
    storedRecords(activities)
      .filter((activity) => storedActivityType(activity) === 'schedule_change')
      .flatMap((activity) => scheduleChange(activity) ?? [])
      .reduce<readonly ScheduleChange[]>(upsertScheduleChange, []),
  )

/** The request's id spells out what it asks for; one that says something else is not shown. */
function restoreRequest(activity: JsonRecord): DocumentVersionRestoreRequest | undefined {
  const documentId = storedText(activity.document_id)
  const proposalRevision = storedText(activity.expected_revision)
  const path = storedText(activity.path)
  // A number stored as text is accepted; a missing one becomes 0, which the check below refuses.
  const seq = finiteNumber(activity.seq) ?? 0
  // Put together before its parts are checked, so it may contain "undefined" until the next
  // condition has passed.
  const requestId = `${documentId}:${seq}:${proposalRevision}`
  if (!documentId || !proposalRevision || !path || !Number.isInteger(seq) || seq < 1)
    return undefined
  // Document "d1", seq 3 and revision "r7" require the request id "d1:3:r7"; any other id drops
  // the proposal, so the parts shown are those the id stands for.
  if (trimmedText(activity.request_id) !== requestId) return undefined
  return {
    requestId,
    documentId,
    proposalRevision,
    path,
    title: storedText(activity.title) ?? lastSegment(path) ?? path,
    seq,
    versionCreatedAt: trimmedText(activity.version_created_at),
  }
}

export const documentVersionRestoreRequestsFromActivities = (activities: unknown) =>
  firstOfEachKey(
    activities,
    'document_version_restore_request',
    restoreRequest,
    (request) => request.requestId,
  )

function connectionRequest(activity: JsonRecord): ConnectorConnectionRequest | undefined {
  const requestId = storedText(activity.request_id)
  const connectorKey = storedText(activity.connector_key)
  // Both are needed: the id tells requests apart, and the key also serves as label when none is
  // stored.
  if (!requestId || !connectorKey) return undefined
  return {
    requestId,
    connectorKey,
    label: storedText(activity.label) ?? connectorKey,
    connectKind: trimmedText(activity.connect_kind),
    reason: trimmedText(activity.reason),
    statusAtRequest: storedText(activity.status_at_request) ?? 'not_connected',
    settingsSection: storedText(activity.settings_section) ?? 'apps',
  }
}

export const connectorConnectionRequestsFromActivities = (activities: unknown) =>
  firstOfEachKey(
    activities,
    'connector_connection_request',
    connectionRequest,
    (request) => request.requestId,
  )

/** Adds what is not listed yet. */
export function appendNew<T>(
  listed: readonly T[] | undefined,
  incoming: readonly T[] | undefined,
  keyOf: (record: T) => string,
): readonly T[] | undefined {
  // Nothing incoming leaves the list as it is, the same object or undefined.
  if (!incoming) return listed
  const known = new Set(listed?.map(keyOf))
  // A record already listed wins over an incoming one of the same key. The set is not extended on
  // the way, so keys must be unique within the incoming list itself.
  return [...(listed ?? []), ...incoming.filter((record) => !known.has(keyOf(record)))]
}
