/*
 * Turns a sub-agent's proposed knowledge change into a plan that can be shown, or into null. The
 * envelope in preview_json is checked for its shape first, then held against the proposal's own
 * fields and against the identity copy in intent_json, so the three must agree before a plan is
 * returned. Parsing compares values but computes no digests; that waits for the asynchronous
 * verify(), which yields the binding of the approval.
 */
import { exactly, listOf, oneOf, safeInteger, text, textOfLength } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import type { ChangeProposal } from '../changeProposal'
import { canonicalJson } from '../exactReview/canonicalJson'
import { readExactInstant } from '../exactReview/instants'
import { haveDigests } from '../exactReview/reviewDigest'
import { areDifferent, isDigest, isIdentifier, isReviewJson } from '../exactReview/reviewValues'
import { isKnowledgeEffect } from './knowledgeEffects'
import { boundParts, isPlanIntent, type ParseKnowledgeReview, planBinding } from './knowledgeReview'

const KIND = 'native_child_knowledge'

const isEnvelope = exactly({
  version: oneOf([1]),
  identity: exactly({
    proposal_id: isIdentifier,
    run_id: isIdentifier,
    execution_id: isIdentifier,
    answer_generation: isIdentifier,
    operation_id: isDigest,
    call_id: textOfLength(1, 255),
    owner_user_id: isIdentifier,
    conversation_id: isIdentifier,
    parent_turn_id: isIdentifier,
    policy_generation: safeInteger(),
    descriptor_sha256: isDigest,
    expires_at: text,
  }),
  intent: isPlanIntent,
  preview: isRecord,
  review: listOf(isKnowledgeEffect),
  binding: exactly(planBinding),
})

/** What the approval itself says again about whose plan it is. */
const REPEATED = [
  'proposal_id',
  'run_id',
  'execution_id',
  'answer_generation',
  'owner_user_id',
  'conversation_id',
  'parent_turn_id',
  'call_id',
  'policy_generation',
  'expires_at',
] as const

/** Whether a sub-agent wants to change the knowledge store. */
export const isChildKnowledgeProposal = (proposal: ChangeProposal): boolean =>
  proposal.intent === KIND ||
  proposal.preview_kind === KIND ||
  (isRecord(proposal.preview_json) && Object.hasOwn(proposal.preview_json, KIND))

export const parseChildKnowledgeReview: ParseKnowledgeReview = (proposal) => {
  const { preview_json: shown, intent_json: intended } = proposal
  // A preview that is no record gives false here, which the shape check below refuses just like a
  // missing member.
  const envelope = isRecord(shown) && shown[KIND]
  const copy = isRecord(intended) && intended[`${KIND}_identity`]
  if (!isReviewJson(envelope) || !isEnvelope(envelope) || !isRecord(copy)) return null
  const { identity, intent, preview, review: effects, binding } = envelope
  const { envelope_sha256, exact_hash } = copy
  const expires = readExactInstant(identity.expires_at)
  const changesNothing = effects.some(({ action }) => action === 'classification_no_effect')
  // Equal effects are found by their canonical text, so the same members in another order still
  // count as a repeat. Phases and effects must be absent together: phase_count 0 with one effect
  // compares true with false and is refused. A "no effect" entry has to stand alone, in the single
  // phase of a classifyFolder call, because it would contradict a change beside it.
  const fits =
    intent.operation === proposal.tool_name &&
    intent.action_hash === proposal.canonical_args_hash &&
    identity.proposal_id === proposal.id &&
    identity.conversation_id === proposal.conversation_id &&
    identity.parent_turn_id === proposal.turn_id &&
    identity.call_id === proposal.sdk_call_id &&
    identity.policy_generation === proposal.approval_policy_generation &&
    identity.expires_at === proposal.expires_at &&
    REPEATED.every((name) => copy[name] === identity[name]) &&
    binding.effect_count === effects.length &&
    (binding.phase_count === 0) === (effects.length === 0) &&
    areDifferent(effects.map(canonicalJson)) &&
    (!changesNothing ||
      (intent.operation === 'classifyFolder' && binding.phase_count === 1 && effects.length === 1))
  if (!fits || expires === null || !isDigest(envelope_sha256) || !isDigest(exact_hash)) return null
  return {
    preview,
    effects,
    expires,
    async verify() {
      // The digest of the whole envelope cannot stand inside that envelope, so it comes from the
      // copy, while those of intent, preview and review are read from the binding.
      const isProved = await haveDigests('child', [
        ...boundParts(envelope),
        ['envelope', envelope, envelope_sha256],
      ])
      if (!isProved) return null
      const { operation_id, descriptor_sha256 } = identity
      return { version: 1, operation_id, descriptor_sha256, envelope_sha256, exact_hash }
    },
  }
}
