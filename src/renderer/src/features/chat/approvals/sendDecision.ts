/*
 * Sends one decision about a proposal or a sub-agent's approval over a given transport. A proposal
 * is routed by its tool name and intent to the rule service, the background runs or the chat; an
 * approval goes to the run that asked. The policy generation of a proposal comes from the caller,
 * that of an approval from the approval itself.
 */
import { isRecord } from '@shared/json/records'
import {
  type AgentRunApproval,
  AUTO_REVIEW_RULE_TOOL,
  type ChangeProposal,
  type Decision,
  exactRuleText,
  type KnowledgeApprovalBinding,
} from '@renderer/features/approvals'
import { createBackgroundRunClient } from '@renderer/services/loomwell/agentRuns/backgroundRunClient'
import { decideRuleProposal } from '@renderer/services/loomwell/autoReviewRules/ruleProposals'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'

interface GivenDecision {
  decision: Decision
  binding?: KnowledgeApprovalBinding
}

/** Each kind of proposal is decided in a place of its own. Fails when nothing was decided. */
export async function sendProposalDecision(
  transport: LoomwellTransport,
  proposal: ChangeProposal,
  { decision, binding }: GivenDecision,
  policyGeneration: number,
): Promise<unknown> {
  const { id: proposalId, conversation_id: conversationId, turn_id: turnId, tool_name } = proposal
  // The rule service has words of its own: "allow" becomes "save", and any other decision becomes
  // "decline".
  if (tool_name === AUTO_REVIEW_RULE_TOOL) {
    const text = exactRuleText(proposal)
    if (text === null) throw new Error('Exact text is unavailable.')
    const answer = decision === 'allow' ? 'save' : 'decline'
    return decideRuleProposal(transport, proposalId, { decision: answer, text })
  }
  const launch = isRecord(proposal.intent_json) && proposal.intent_json.background_launch
  if (tool_name === 'launchAgentRun' && isRecord(launch)) {
    const { idempotency_key } = launch
    // The key has to come from the launch itself. None is made up here, so a launch without one is
    // refused before a request is made.
    if (typeof idempotency_key !== 'string') throw new Error('This launch cannot be decided.')
    return createBackgroundRunClient(transport).decideBackgroundRunProposal(
      { conversationId, turnId, proposalId },
      { decision, idempotency_key, expected_policy_generation: policyGeneration },
    )
  }
  return createChatClient(transport).decideChangeProposal(
    conversationId,
    proposalId,
    decision === 'allow' && binding
      ? { decision, native_main_binding: { ...binding } }
      : { decision },
  )
}

/**
 * The key is built from the approval and the decision: allowing approval "a1" gives
 * "background-approval-a1-allow" on each attempt, so a repeat carries the same key, while the
 * opposite answer carries another. A binding is sent along whatever the decision is, unlike with
 * proposals.
 */
export const sendApprovalDecision = (
  transport: LoomwellTransport,
  approval: AgentRunApproval,
  { decision, binding }: GivenDecision,
): Promise<unknown> =>
  createBackgroundRunClient(transport).decideBackgroundRun(approval.run_id, {
    decision,
    idempotency_key: `background-approval-${approval.id}-${decision}`,
    approval_id: approval.id,
    tool_call_id: approval.tool_call_id,
    action_hash: approval.action_hash,
    expected_policy_generation: approval.policy_generation,
    ...(binding && { native_knowledge_binding: binding }),
  })
