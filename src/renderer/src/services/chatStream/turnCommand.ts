import { uniqueId } from '@shared/ids/uniqueId'
import type { ChatAttachment } from '../loomwell/chatAttachment'
import type { AppendTurn, ApproveMode, ReasoningEffort, StartTurn } from './frames'

export interface ChatTurnRequest {
  message: string
  /** Absent for a new conversation. */
  conversationId?: string | null
  attachments?: ChatAttachment[]
  /** The task mode. */
  mode?: string
  reasoningEffort?: ReasoningEffort
  /** Names the message, so that sending it again cannot make a second turn. */
  idempotencyKey?: string

  // Of a new conversation only
  title?: string
  projectId?: string | null
  /** The document beside which the conversation is held. */
  scopedLoomwellPath?: string | null
  approveMode?: ApproveMode
  companyWideSearch?: boolean
}

export function turnCommand(
  request: ChatTurnRequest,
  localConnectionId: string | null,
): StartTurn | AppendTurn {
  const { message, conversationId, attachments, mode, reasoningEffort: reasoning_effort } = request
  const idempotency_key = request.idempotencyKey?.trim() || uniqueId()
  const common = { rule_confirmation_supported: true, idempotency_key, message } as const
  if (conversationId) {
    return {
      type: 'append_turn',
      ...common,
      conversation_id: conversationId,
      ...(localConnectionId && { local_connection_id: localConnectionId }),
      attachments,
      mode,
      reasoning_effort,
    }
  }
  return {
    type: 'start_turn',
    ...common,
    conversation: {
      attachments,
      project_id: request.projectId ?? null,
      scoped_loomwell_path: request.scopedLoomwellPath ?? null,
      ...(request.title && { title: request.title }),
      approve_mode: request.approveMode ?? 'auto_review',
      ...(request.companyWideSearch && { companyWideSearch: true }),
    },
    mode,
    reasoning_effort,
  }
}
