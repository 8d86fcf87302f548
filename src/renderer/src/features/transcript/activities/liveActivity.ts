import type { JsonRecord } from '@shared/json/records'
import type { ComparisonReference } from '@renderer/services/loomwell/comparisonReference'

export const LIVE_ACTIVITY_KINDS = [
  'thinking',
  'warning',
  'reading',
  'tool_call',
  'search',
  'skill',
  'system',
  'file_change',
  'notification_sent',
  'activity',
] as const
export type LiveActivityKind = (typeof LIVE_ACTIVITY_KINDS)[number]

type SearchState = 'running' | 'succeeded' | 'failed'

export type LocalOperationState =
  | 'awaiting_approval'
  | 'approved'
  | 'queued'
  | 'running'
  | 'uncertain'
  | 'cancelled'
  | 'succeeded'
  | 'failed'
  | 'denied'
  | 'not_run'
  | 'expired'

type CalendarProvider = 'google' | 'microsoft'

/** A confirmed change of the user's calendar, with its members as the deployment sent them. */
export interface CalendarChange {
  event_id: string
  operation_id: string
  provider: CalendarProvider
  action: 'created' | 'updated' | 'deleted' | 'responded'
  title?: string | null
  start?: string | null
  end?: string | null
  timezone?: string | null
  all_day?: boolean | null
  start_date?: string | null
  attendee_count?: number | null
  location?: string | null
  /** "series" for a recurring series. */
  scope?: string | null
}

/** What an agent did in a Google document or spreadsheet. */
export interface GoogleActivityFields {
  googleDocId?: string
  googleDocDetail?: string
  spreadsheetId?: string
  spreadsheetTitle?: string
  sheetDetail?: string
}

/** One thing an agent does or did during a turn: the record behind every activity row. */
export interface LiveActivity extends GoogleActivityFields {
  kind: LiveActivityKind
  /** Masked of secrets; never blank in a list. */
  message: string
  /** The tool as the agent called it, such as `web_search` or `localRead`. */
  tool?: string
  /** Phase or outcome of the tool, such as "running", "completed" or "unconfirmed". */
  action?: string
  operationId?: string
  path?: string
  filename?: string
  sourcePath?: string
  destinationPath?: string
  /** A shell command, masked of secrets. */
  command?: string
  entityType?: string
  trashEntryId?: string
  comparisonRef?: ComparisonReference
  /** A `CalendarTarget`, or what the stream said of one: whoever words it checks every member. */
  calendarTarget?: JsonRecord
  calendarProvider?: CalendarProvider
  calendarChange?: CalendarChange
  searchState?: SearchState
  localOperationState?: LocalOperationState
  localOperationId?: string
  localProposalId?: string
  /** Also the call id of a connector tool that reports its phases. */
  localCallId?: string
  /** The outcome of a local operation was confirmed late, perhaps after the agent had moved on. */
  lateReceipt?: true
  mcpServer?: string
  mcpTool?: string
  notificationId?: string
  connectorLabel?: string
  connectorOperationId?: string
  /** Only on warnings. */
  createdAtMs?: number
}

/** One file that an agent read during a turn. */
export interface ReadActivity {
  message: string
  /** The number that the deployment gave this read. */
  count?: number
  path?: string
  filename?: string
  operationId?: string
}
