import {
  type AgentRunApproval,
  AUTO_REVIEW_RULE_TOOL,
  type ChangeProposal,
  isAgentRunApproval,
  isChangeProposal,
} from '@renderer/features/approvals'
import type { Transcript } from '@renderer/features/transcript'
import type {
  AutoReviewStatus,
  ChatApproveStatus,
} from '@renderer/services/loomwell/chats/approvals'

/** Who approves what in the chat on screen, and what waits for its person. */
export interface ChatApprovalState {
  readonly conversationId: string | null
  /** The proposals that came up in messages, and are shown there. */
  readonly askedIds: readonly string[]
  /** What the deployment says of the conversation; null until it has, and for a new chat. */
  readonly snapshot: ChatApproveStatus | null
  readonly autoReview: AutoReviewStatus | null
  /** What waits for a decision that can be made now. */
  readonly proposals: readonly ChangeProposal[]
  readonly approvals: readonly AgentRunApproval[]
  readonly isChangingMode: boolean
}

export const NOTHING_KNOWN: ChatApprovalState = {
  conversationId: null,
  askedIds: [],
  snapshot: null,
  autoReview: null,
  proposals: [],
  approvals: [],
  isChangingMode: false,
}

export const canAutoReview = (status: AutoReviewStatus | null): boolean =>
  status?.configured === true && status.acknowledged

/** What the snapshot of a conversation offers a person, without what is decided already. */
export function waitingIn(
  snapshot: ChatApproveStatus,
  conversationId: string,
  decided: ReadonlySet<string>,
): Pick<ChatApprovalState, 'proposals' | 'approvals'> {
  const isManual = snapshot.approve_mode === 'manual'
  const { pending_human_proposals = [], pending_background_approvals = [] } = snapshot
  return {
    proposals: pending_human_proposals
      .filter(isChangeProposal)
      .filter(
        ({ id, tool_name, conversation_id }) =>
          !decided.has(id) &&
          conversation_id === conversationId &&
          (isManual || tool_name === AUTO_REVIEW_RULE_TOOL),
      ),
    // The deployment takes decisions about sub-agents from a chat only while the turn that sent them runs.
    approvals: pending_background_approvals
      .filter(isAgentRunApproval)
      .filter(
        ({ id, parent_turn_id }) =>
          !decided.has(id) && isManual && parent_turn_id === snapshot.active_turn?.turn_id,
      ),
  }
}

/** The proposals that came up in the turns of these messages. */
export const askedProposalIds = (messages: Transcript): readonly string[] =>
  messages.flatMap((message) =>
    message.kind === 'sent' ? [] : (message.approvalProposalIds ?? []),
  )
