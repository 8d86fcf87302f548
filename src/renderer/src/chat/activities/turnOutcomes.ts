import type { JsonRecord } from '@shared/json/records'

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

export const SCHEDULE_CHANGE_ACTIONS = ['created', 'updated', 'cancelled', 'restored'] as const
export type ScheduleChangeAction = (typeof SCHEDULE_CHANGE_ACTIONS)[number]

/** A schedule that an agent created or changed. */
export interface ScheduleChange {
  scheduleId: string
  action: ScheduleChangeAction
  title: string
  kind: 'recurring' | 'one_shot'
  status: 'active' | 'cancelled' | 'completed' | 'scheduled'
  timezone: string
  nextRun: string | null
  /** As stored. */
  recurrence: JsonRecord | readonly unknown[] | null
  scheduleConversationId: string | null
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
