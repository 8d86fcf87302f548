import { isoTime, MINUTE } from '../clock.ts'
import { newId } from '../ids.ts'
import { sha256 } from '../sha256.ts'
import type { Fields } from './digests.ts'

/** Proposes what reviewers go by, which is for people alone to say. */
export const RULE_TOOL = 'proposeAutoReviewRule'

const TIME_TO_DECIDE = 30 * MINUTE

/** A change that waits for a person, as its card reads it. */
export interface ChangeProposal extends Unasked, Question {}

interface Unasked {
  id: string
  conversation_id: string
  turn_id: string
  generation_id: string
  sdk_call_id: string
  approval_policy_generation: number
  grant_eligibility: 'one_shot'
  state: 'pending_human'
  human_decision: null
  created_at: string
  updated_at: string
  expires_at: string
}

interface Question {
  tool_name: string
  intent: string
  preview_kind: string
  canonical_args_hash: string
  base_revision: string | null
  intent_json: Fields
  preview_json: Fields
}

/** What a proposal says before it is known what it is about. */
export interface BlankProposal extends Unasked {
  owner_user_id: string
}

/** Times in proposals count microseconds. */
const exactTime = (time: number): string => isoTime(time).replace('Z', '000Z')

interface Asked {
  id: string
  user_id: string
  approval_policy_generation: number
}

export const blankProposal = (
  { approval_policy_generation, id: conversation_id, user_id: owner_user_id }: Asked,
  turn_id: string,
  generation_id: string,
  now: number,
): BlankProposal => ({
  id: newId(),
  conversation_id,
  turn_id,
  generation_id,
  owner_user_id,
  sdk_call_id: `call_${sha256(newId()).slice(0, 24)}`,
  approval_policy_generation,
  grant_eligibility: 'one_shot',
  state: 'pending_human',
  human_decision: null,
  created_at: exactTime(now),
  updated_at: exactTime(now),
  expires_at: exactTime(now + TIME_TO_DECIDE),
})

/** A proposal of the general card. */
export const proposalFor = (
  { owner_user_id: _owner, ...blank }: BlankProposal,
  tool_name: string,
  intent_json: Fields,
  preview_json: Fields,
  more: Partial<Question> = {},
): ChangeProposal => ({
  ...blank,
  tool_name,
  intent: 'action',
  preview_kind: 'manifest',
  base_revision: null,
  canonical_args_hash: sha256(tool_name + JSON.stringify(preview_json)),
  intent_json: { operation: tool_name, ...intent_json },
  preview_json,
  ...more,
})
