import { having, text, type Checked } from '@shared/json/checks'
import type { KnowledgeApprovalBinding } from './exactReview/reviewDigest'

const hasIdentity = having({
  id: text,
  conversation_id: text,
  turn_id: text,
  tool_name: text,
  state: text,
})

/**
 * What an agent wants to do and may not do before a person has decided. It stays exactly as the deployment
 * sent it; whatever a card shows of it is checked by the review that reads it.
 */
export type ChangeProposal = Checked<typeof hasIdentity> & {
  intent?: unknown
  preview_kind?: unknown
  intent_json?: unknown
  preview_json?: unknown
  canonical_args_hash?: unknown
  sdk_call_id?: unknown
  approval_policy_generation?: unknown
  generation_id?: unknown
  expires_at?: unknown
}

export const isChangeProposal = (value: unknown): value is ChangeProposal => hasIdentity(value)

export type Decision = 'allow' | 'deny'

/** Fulfils when the deployment has the decision; fails when it has not. */
export type OnProposalDecision = (
  proposal: ChangeProposal,
  decision: Decision,
  binding?: KnowledgeApprovalBinding,
) => Promise<unknown>
