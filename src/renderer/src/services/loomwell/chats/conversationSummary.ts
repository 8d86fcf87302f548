import { isRecord, textOf } from '@shared/json/records'

/** A conversation as lists show it. */
export interface ConversationSummary {
  id: string
  /** Null outside every project. */
  project_id: string | null
  /** Empty until the deployment has found one. */
  title: string
  created_at: string
  updated_at: string
  /** "idle", "pending", "in_progress" and others; absent on older deployments. */
  compaction_state?: string | null
  /** Marks a conversation with the calendar agent. */
  calendar_context?: { version: number } | null
  last_accepted_user_message_at?: string
  /** The turn that ran when it was listed; absent on older deployments. */
  active_turn?: { turn_id: string; status: string } | null
  /** Whether the deployment can fork it. */
  forks_supported?: boolean
}

/** Null for what is no conversation; members that a list can do without get their plainest value. */
export function parseConversationSummary(value: unknown): ConversationSummary | null {
  if (!isRecord(value) || typeof value.id !== 'string' || !value.id) return null
  const updated_at = textOf(value.updated_at) ?? ''
  const turn = isRecord(value.active_turn) ? value.active_turn : null
  const turn_id = textOf(turn?.turn_id)
  const calendar = isRecord(value.calendar_context) ? value.calendar_context : null
  return {
    id: value.id,
    project_id: textOf(value.project_id) || null,
    title: textOf(value.title) ?? '',
    created_at: textOf(value.created_at) ?? updated_at,
    updated_at,
    compaction_state: textOf(value.compaction_state) ?? null,
    calendar_context: typeof calendar?.version === 'number' ? { version: calendar.version } : null,
    last_accepted_user_message_at: textOf(value.last_accepted_user_message_at) ?? undefined,
    active_turn: turn_id ? { turn_id, status: textOf(turn?.status) ?? '' } : null,
  }
}
