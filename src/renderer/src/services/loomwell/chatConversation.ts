import type { JsonRecord } from '@shared/json/records'
import type { ApproveMode } from '../chatStream/frames'
import type { ChatAttachment } from './chatAttachment'

/**
 * A conversation as the deployment stores it. Members typed `unknown` are lists and records that
 * each have a reader of their own, which copes with whatever older deployments stored there.
 */
export interface ChatConversation {
  id: string
  title: string
  updated_at: string
  /** Null outside every project. */
  project_id?: string | null
  approve_mode?: ApproveMode
  company_wide_search?: boolean
  /** Marks a conversation with the calendar agent. */
  calendar_context?: { version: number } | null
  last_accepted_user_message_at?: string | null
  capabilities?: ChatConversationCapabilities | null
  /** "idle", "pending", "in_progress" and others; absent on older deployments. */
  compaction_state?: string | null
  /** Its presence says that the deployment pages messages itself. */
  messages_next_cursor?: string | null
  active_turn?: ActiveChatTurn | null
  turn_presentations?: readonly StoredTurnPresentation[] | null
  /** Of a fork: the conversation that it continues, and where it parts from that. */
  parent_conversation_id?: string | null
  fork_kind?: 'checkpoint' | 'edit' | null
  /** Oldest first. */
  messages: readonly ChatConversationMessage[]
}

/** Each number is 1 where the deployment supports it. */
interface ChatConversationCapabilities {
  conversation_forks?: number
  conversation_checkpoint_forks?: number
}

export interface ActiveChatTurn {
  turn_id: string
  status: string
  /** The sequence number just before the turn's first event. */
  resume_from_seq: number
  presentation_id?: string | null
}

/** The record of one turn's work that a conversation lists beside its messages. */
export interface StoredTurnPresentation extends JsonRecord {
  presentation_id: string
  chat_turn_id?: string | null
  conversation_id?: string | null
  generation_id?: string | null
  user_message_id?: string | null
  assistant_message_id?: string | null
  status?: string | null
  started_at?: string | null
}

export interface ChatConversationMessage {
  id: string
  turn_id?: string | null
  /** Only "user", "assistant" and "system" are shown. */
  role: string
  content: string
  /** "incomplete" marks an answer saved after an interruption. */
  completion_status?: string
  error_details?: string | null
  /** What produced the message, such as "schedule", "workflow_result" or "compaction". */
  origin?: string | null
  origin_ref?: unknown
  quick_actions?: readonly string[] | null
  quick_actions_status?: string | null
  created_at?: string
  attachments?: readonly ChatAttachment[] | null
  citations?: unknown
  activities?: unknown
  /** What messages of older deployments hold in place of `activities`. */
  tool_call_summaries?: unknown
  background_documents?: unknown
  generated_documents?: unknown
  image_results?: unknown
  feedback?: unknown
}
