import type { JsonRecord } from '@shared/json/records'
import type { ChangeProposal } from '../changeProposal'
import type { KnowledgeApprovalBinding } from '../exactReview/reviewDigest'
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
