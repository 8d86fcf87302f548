/*
 * Turns a person's answer to a proposal or to a sub-agent's approval into the matching service
 * call. Both exports take the `decide` of a chat's approvals and return a handler; the handler
 * passes `decide` the id and a callback, and the request is made inside that callback with the
 * transport it receives. An error thrown before the request therefore reaches `decide` as a
 * rejected promise.
 */
import { isRecord } from '@shared/json/records'
import {
  AUTO_REVIEW_RULE_TOOL,
  exactRuleText,
  type OnApprovalDecision,
  type OnProposalDecision,
} from '@renderer/features/approvals'
import { createBackgroundRunClient } from '@renderer/services/loomwell/agentRuns/backgroundRunClient'
import { decideRuleProposal } from '@renderer/services/loomwell/autoReviewRules/ruleProposals'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { ChatApprovals } from './createChatApprovals'

/** Each kind of proposal is decided in a place of its own. */
export const decidesProposals =
  ({ decide }: ChatApprovals): OnProposalDecision =>
  (proposal, decision, binding) =>
    decide(proposal.id, async (transport, { approval_policy_generation }) => {
      const { id: proposalId, conversation_id: conversationId, tool_name } = proposal
      if (tool_name === AUTO_REVIEW_RULE_TOOL) {
        // The answer carries the exact text of the rule. Without that text nothing is sent, even
        // when the person declines.
        const text = exactRuleText(proposal)
        if (text === null) throw new Error('Exact text is unavailable.')
        const answer = decision === 'allow' ? 'save' : 'decline'
        return decideRuleProposal(transport, proposalId, { decision: answer, text })
      }
      // Gives false when the intent is no record, so the check below fails and the proposal is
      // decided as a plain change.
      const launch = isRecord(proposal.intent_json) && proposal.intent_json.background_launch
      if (tool_name === 'launchAgentRun' && isRecord(launch)) {
        const { idempotency_key } = launch
        if (typeof idempotency_key !== 'string') throw new Error('This launch cannot be decided.')
        return createBackgroundRunClient(transport).decideBackgroundRunProposal(
          { conversationId, turnId: proposal.turn_id, proposalId },
          { decision, idempotency_key, expected_policy_generation: approval_policy_generation },
        )
      }
      // The binding goes along with "allow" alone; a refusal drops it.
      return createChatClient(transport).decideChangeProposal(
        conversationId,
        proposalId,
        decision === 'allow' && binding
          ? { decision, native_main_binding: { ...binding } }
          : { decision },
      )
    })

/** What sub-agents wait for is decided in their runs. */
export const decidesApprovals =
  ({ decide }: ChatApprovals): OnApprovalDecision =>
  (approval, decision, binding) =>
    decide(approval.id, (transport) =>
      createBackgroundRunClient(transport).decideBackgroundRun(approval.run_id, {
        decision,
        idempotency_key: `background-approval-${approval.id}-${decision}`,
        approval_id: approval.id,
        tool_call_id: approval.tool_call_id,
        action_hash: approval.action_hash,
        expected_policy_generation: approval.policy_generation,
        ...(binding && { native_knowledge_binding: binding }),
      }),
    )
