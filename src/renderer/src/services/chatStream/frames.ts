import type { ChatAttachment } from '../loomwell/chatAttachment'

export type ApproveMode = 'manual' | 'auto_review' | 'always'
/** From the least to the most. */
export const REASONING_EFFORTS = ['none', 'low', 'medium', 'high', 'xhigh'] as const
export type ReasoningEffort = (typeof REASONING_EFFORTS)[number]

interface NewMessage {
  idempotency_key: string
  message: string
  mode?: string
  reasoning_effort?: ReasoningEffort
}

/** Creates a conversation with its first turn. */
export interface StartTurn extends NewMessage {
  type: 'start_turn'
  rule_confirmation_supported: true
  conversation: {
    attachments?: ChatAttachment[]
    project_id: string | null
    /** The document of a side chat. */
    scoped_loomwell_path: string | null
    title?: string
    approve_mode: ApproveMode
    companyWideSearch?: true
  }
}

export interface AppendTurn extends NewMessage {
  type: 'append_turn'
  rule_confirmation_supported: true
  conversation_id: string
  /** The conversation's connected local folder. */
  local_connection_id?: string
  attachments?: ChatAttachment[]
}

/** Produces an answer again. */
export interface RegenerateTurn {
  type: 'regenerate_turn'
  idempotency_key: string
  conversation_id: string
  assistant_message_id: string
}

/** Answers an edited message anew. */
export interface EditTurn {
  type: 'edit_turn'
  idempotency_key: string
  conversation_id: string
  user_message_id: string
  message: string
}

type Prepared<Turn> = Turn & { rule_confirmation_supported: true; local_connection_id?: string }

/** The one command that a turn stream sends, unchanged on every connection until the turn is known. */
export type TurnCommand = StartTurn | AppendTurn | Prepared<RegenerateTurn> | Prepared<EditTurn>

export interface SteerTurn {
  type: 'steer_turn'
  idempotency_key: string
  conversation_id: string
  turn_id: string
  message: string
  attachments: ChatAttachment[]
}

export interface CancelTurn {
  type: 'cancel_turn'
  conversation_id: string
  turn_id: string
  reason: string
}

/** A message of the calendar conversation; the deployment decides what becomes of it. */
export interface CalendarSubmission {
  type: 'start_turn' | 'append_turn'
  conversation_id: string | null
  conversation?: { approve_mode: ApproveMode }
  message: string
  idempotency_key: string
  attachments: []
  calendar_submission: {
    version: 1
    intent: 'automatic' | 'explicit_resume'
    input_kind: 'text' | 'voice'
  }
}

/** Commands that count as done only once the deployment has acknowledged them. */
export type ControlCommand = SteerTurn | CancelTurn | CalendarSubmission

export const CHAT_STREAM_PATH = '/chat-stream'

/** The server restarts: the turn goes on after a reconnection, whatever was reported before. */
export const RESTART_CLOSE_CODES: ReadonlySet<number> = new Set([1012, 1013])
