import { exactly, oneOf, safeInteger, text } from '@shared/json/checks'
import type { JsonRecord } from '@shared/json/records'
import type { ChangeProposal } from '../changeProposal'
import type { KnowledgeApprovalBinding } from '../exactReview/reviewDigest'
import { isDigest } from '../exactReview/reviewValues'
import type { KnowledgeEffect } from './knowledgeEffects'

/** The complete plan of a change to the knowledge store, which fits its proposal in every detail. */
export interface KnowledgeReview {
  preview: JsonRecord
  effects: readonly KnowledgeEffect[]
  /** Milliseconds since the epoch. */
  expires: number
  /** Proves that the deployment will do exactly this; null when that cannot be proved. Never fails. */
  verify(): Promise<KnowledgeApprovalBinding | null>
}

/** Returns null when anything is missing, unknown or at odds with the proposal. */
export type ParseKnowledgeReview = (proposal: ChangeProposal) => KnowledgeReview | null

/** Which call of a tool a plan carries out. */
export const isPlanIntent = exactly({
  surface: oneOf(['loomwell']),
  operation: text,
  arguments_sha256: isDigest,
  action_hash: isDigest,
  plan_sha256: isDigest,
})

/** What every plan says about its own size and content. */
export const planBinding = {
  algorithm: oneOf(['sha256']),
  intent_sha256: isDigest,
  preview_sha256: isDigest,
  review_sha256: isDigest,
  phase_count: safeInteger(),
  effect_count: safeInteger(),
}

const BOUND_PARTS = ['intent', 'preview', 'review'] as const
type BoundPart = (typeof BOUND_PARTS)[number]
type BoundPlan = Record<BoundPart, unknown> & {
  binding: Record<`${BoundPart}_sha256`, string>
}

/** The parts of a plan whose digests stand in its binding. */
export const boundParts = (plan: BoundPlan) =>
  BOUND_PARTS.map((part) => [part, plan[part], plan.binding[`${part}_sha256`]] as const)
