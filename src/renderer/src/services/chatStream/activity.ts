/*
 * Turns a loosely typed stream event into an activity whose members have been checked.
 * `chatStreamActivity` sends the text members through `pick` and tests the others one by one, so
 * that an unfit value costs only its own member and not the activity. The key lists drive both the
 * types and the copying, so a name added to a list is typed and read at once.
 */
import { integer, text } from '@shared/json/checks'
import { isRecord, type JsonRecord } from '@shared/json/records'
import { parseComparisonReference, type ComparisonReference } from '../loomwell/comparisonReference'
import type { ChatStreamEvent } from './events'

const TEXTS = [
  'proposal_id',
  'activity',
  'path',
  'filename',
  'title',
  'display_title',
  'action',
  'tool',
  'command',
  'command_detail',
  'state',
  'operation_id',
  'call_id',
  'draft_id',
  'draft_revision',
  'source_path',
  'destination_path',
  'notification_id',
  'recipient_name',
  'created_at',
  'scheduled_for',
  'body',
  'priority',
  'schedule_id',
  'kind',
  'status',
  'timezone',
  'next_run',
  'schedule_conversation_id',
  'request_id',
  'document_id',
  'expected_revision',
  'version_created_at',
] as const

/** Left out of the record where the event has none. */
const OPTIONAL_TEXTS = [
  'spreadsheet_id',
  'spreadsheet_title',
  'sheet_detail',
  'google_doc_id',
  'google_doc_detail',
  'entity_type',
  'trash_entry_id',
  'connector_key',
  'label',
  'connect_kind',
  'reason',
  'status_at_request',
  'settings_section',
] as const

const CALENDAR_TARGET_KINDS = ['month', 'range', 'offset', 'difference'] as const
const CALENDAR_TARGET_NUMBERS = ['year', 'month', 'days', 'offset_days'] as const
const CALENDAR_TARGET_TEXTS = ['start', 'end', 'base'] as const

/** The time that a calendar activity is about. */
type CalendarActivityTarget = { kind: (typeof CALENDAR_TARGET_KINDS)[number] } & {
  [Key in (typeof CALENDAR_TARGET_NUMBERS)[number]]?: number
} & { [Key in (typeof CALENDAR_TARGET_TEXTS)[number]]?: string }

type Texts = { [Key in (typeof TEXTS)[number]]?: string | null }
type OptionalTexts = { [Key in (typeof OPTIONAL_TEXTS)[number]]?: string }

/** What the agent does right now, as the stream reports it. */
export interface ChatStreamActivity extends Texts, OptionalTexts {
  message: string
  count?: number | null
  seq?: number | null
  late_receipt?: boolean | null
  scheduled?: boolean | null
  comparison_ref?: ComparisonReference
  calendar_target?: CalendarActivityTarget | null
  calendar_provider?: 'google' | 'microsoft' | null
  /** The recurrence of a schedule, as it came. */
  recurrence?: object | null
}

/** The members of `record` that pass, under their own names. */
function pick<Key extends string, Value>(
  record: JsonRecord,
  keys: readonly Key[],
  passes: (value: unknown) => value is Value,
): { [K in Key]?: Value } {
  const picked: { [K in Key]?: Value } = {}
  for (const key of keys) {
    const value = record[key]
    // A value that fails leaves its key out altogether, so spreading the result keeps whatever an
    // earlier spread put there.
    if (passes(value)) picked[key] = value
  }
  return picked
}

function calendarActivityTarget(value: unknown): CalendarActivityTarget | null {
  if (!isRecord(value)) return null
  const kind = CALENDAR_TARGET_KINDS.find((known) => known === value.kind)
  // Without a known kind the whole target is refused, while an unfit number or text below only
  // loses its own member: { kind: 'month', year: 2030, month: 'May' } gives { kind: 'month', year:
  // 2030 }.
  if (!kind) return null
  return {
    kind,
    ...pick(value, CALENDAR_TARGET_NUMBERS, integer),
    ...pick(value, CALENDAR_TARGET_TEXTS, text),
  }
}

/**
 * One object serves all activities; it is only ever spread into a new one, so it has to stay
 * unchanged.
 */
const NO_TEXTS: Texts = Object.fromEntries(TEXTS.map((key) => [key, null]))

export function chatStreamActivity(event: ChatStreamEvent, message: string): ChatStreamActivity {
  const { count, seq, late_receipt, scheduled, recurrence, calendar_provider: provider } = event
  const comparison = parseComparisonReference(event.comparison_ref)
  // Later spreads win, so the nulls come first and the texts that pass replace them. An event
  // whose only text is `tool: 'search'` gives that `tool`, a null `path` and no `label` at all.
  return {
    ...NO_TEXTS,
    ...pick(event, TEXTS, text),
    ...pick(event, OPTIONAL_TEXTS, text),
    message,
    count: typeof count === 'number' ? count : null,
    seq: typeof seq === 'number' ? seq : null,
    late_receipt: typeof late_receipt === 'boolean' ? late_receipt : null,
    scheduled: typeof scheduled === 'boolean' ? scheduled : null,
    ...(comparison && { comparison_ref: comparison }),
    calendar_target: calendarActivityTarget(event.calendar_target),
    calendar_provider: provider === 'google' || provider === 'microsoft' ? provider : null,
    recurrence: typeof recurrence === 'object' ? recurrence : null,
  }
}

/**
 * Written out here and not built from an event, so the members it leaves out are undefined where
 * `chatStreamActivity` would give null. Readers have to accept both.
 */
export const CITATION_REPAIR_ACTIVITY: ChatStreamActivity = {
  message: 'Checking citations',
  activity: 'tool_call',
  tool: 'responseValidation',
}
