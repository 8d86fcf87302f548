/*
 * Lets a sub-agent's approval use the shared proposal card. The approval is converted to a
 * proposal for display, and the decision is translated back on its way out.
 */
import { useMemo } from 'react'
import { ApprovalProposalCard } from '../ApprovalProposalCard'
import type { OnProposalDecision } from '../changeProposal'
import {
  type AgentRunApproval,
  asChangeProposal,
  hasKnowledgePlan,
  type OnApprovalDecision,
} from './agentRunApproval'

interface BackgroundApprovalCardProps {
  approval: AgentRunApproval
  /** Where the card stands. */
  conversationId: string
  onDecision: OnApprovalDecision
}

/** What a sub-agent waits for, on the same card as a proposal of the chat's own agent. */
export function BackgroundApprovalCard({
  approval,
  conversationId,
  onDecision,
}: BackgroundApprovalCardProps) {
  const proposal = useMemo(
    () => asChangeProposal(approval, conversationId),
    [approval, conversationId],
  )
  // Passes on the original approval and ignores the converted proposal. Allowing a knowledge plan
  // needs a binding; without one the throw rejects the promise, so nothing is sent and the card
  // sees a failed decision. Denying never needs one.
  const decide: OnProposalDecision = async (_, decision, binding) => {
    if (!hasKnowledgePlan(approval)) return onDecision(approval, decision)
    if (decision === 'deny') return onDecision(approval, decision)
    if (!binding) throw new Error('The original child review changed. Refresh before approving.')
    return onDecision(approval, decision, binding)
  }
  return (
    <ApprovalProposalCard proposal={proposal} isPartial={approval.isPartial} onDecision={decide} />
  )
}
