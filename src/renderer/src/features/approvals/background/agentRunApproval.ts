/*
 * Describes the approvals that sub-agent runs wait for and converts them into proposals for the
 * chat's cards. hasKnowledgePlan decides which of two shapes asChangeProposal builds, and
 * BackgroundApprovalCard asks it again to know whether allowing needs a binding. Both have to get
 * the same answer, or a plan could be shown one way and decided another.
 */
import { having, safeInteger, text, type Checked } from '@shared/json/checks'
import { recordOf, textOf } from '@shared/json/records'
import type { ChangeProposal, Decision } from '../changeProposal'
import type { KnowledgeApprovalBinding } from '../exactReview/reviewDigest'

/** What a sub-agent waits for. It belongs to a run, and is decided there. */
export const isAgentRunApproval = having({
  id: text,
  run_id: text,
  parent_turn_id: text,
  tool_call_id: text,
  action_hash: text,
  policy_generation: safeInteger(),
  state: text,
})
/**
 * The guard checks only the fields it lists. Those typed unknown here are unchecked, so whoever
 * reads them has to check them.
 */
export type AgentRunApproval = Checked<typeof isAgentRunApproval> & {
  safe_preview?: unknown
  envelope_sha256?: unknown
  exact_hash?: unknown
  expires_at?: unknown
  execution_id?: unknown
  answer_generation?: unknown
  owner_user_id?: unknown
  conversation_id?: unknown
  /** The rest of it is still being read, and nobody can allow it before. */
  isPartial?: boolean
}

/** Fulfils when the deployment has the decision; fails when it has not. */
export type OnApprovalDecision = (
  approval: AgentRunApproval,
  decision: Decision,
  binding?: KnowledgeApprovalBinding,
) => Promise<unknown>

/**
 * Serves as preview member, kind and intent, and as the start of the key
 * `native_child_knowledge_identity`, so changing it changes all of them together.
 */
const CHILD_KNOWLEDGE = 'native_child_knowledge'

const previewOf = ({ safe_preview: preview }: AgentRunApproval) => recordOf(preview)

/** Whether it holds the complete plan of a change to the knowledge store. */
export function hasKnowledgePlan(approval: AgentRunApproval): boolean {
  // One sign is enough, and a key counts even when its value is null. An incomplete plan is thus
  // still handled as a plan and does not pass as an ordinary action.
  const preview = previewOf(approval)
  return (
    Object.hasOwn(preview, CHILD_KNOWLEDGE) ||
    preview.kind === CHILD_KNOWLEDGE ||
    Object.hasOwn(approval, 'envelope_sha256')
  )
}

/** The approval as the cards of a chat read it. */
export function asChangeProposal(
  approval: AgentRunApproval,
  conversationId: string,
): ChangeProposal {
  const preview = previewOf(approval)
  const shared = {
    id: approval.id,
    conversation_id: conversationId,
    turn_id: approval.parent_turn_id,
    grant_eligibility: 'one_shot',
    canonical_args_hash: approval.action_hash,
    human_decision: null,
  }
  if (!hasKnowledgePlan(approval)) {
    // The operation and run id are written after the spread below, so they win over members of the
    // same name in the preview.
    const operation = textOf(preview.operation) ?? 'controlledAction'
    return {
      ...shared,
      tool_name: operation,
      intent: 'background_controlled_action',
      preview_kind: textOf(preview.kind) ?? 'manifest',
      intent_json: { ...preview, operation, background_run_id: approval.run_id },
      preview_json: preview,
      state: 'pending_human',
    }
  }
  // Only the plan itself is passed on as the preview; of the rest, just the operation and the
  // requester's name are kept. The identity repeats the approval's fields unchanged. Any state
  // other than 'pending' becomes 'unavailable'.
  return {
    ...shared,
    tool_name: textOf(preview.operation) ?? 'unavailableChildAction',
    intent: CHILD_KNOWLEDGE,
    preview_kind: CHILD_KNOWLEDGE,
    intent_json: {
      requester_display_name: preview.requester_display_name,
      [`${CHILD_KNOWLEDGE}_identity`]: {
        proposal_id: approval.id,
        run_id: approval.run_id,
        parent_turn_id: approval.parent_turn_id,
        call_id: approval.tool_call_id,
        policy_generation: approval.policy_generation,
        envelope_sha256: approval.envelope_sha256,
        exact_hash: approval.exact_hash,
        expires_at: approval.expires_at,
        execution_id: approval.execution_id,
        answer_generation: approval.answer_generation,
        owner_user_id: approval.owner_user_id,
        conversation_id: approval.conversation_id,
      },
    },
    preview_json: { [CHILD_KNOWLEDGE]: preview[CHILD_KNOWLEDGE] },
    sdk_call_id: approval.tool_call_id,
    approval_policy_generation: approval.policy_generation,
    generation_id: approval.answer_generation,
    expires_at: approval.expires_at ?? '',
    state: approval.state === 'pending' ? 'pending_human' : 'unavailable',
  }
}
