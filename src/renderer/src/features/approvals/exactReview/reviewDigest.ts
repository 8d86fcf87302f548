import { sha256 } from '@shared/sha256'
import { canonicalJson } from './canonicalJson'

/**
 * Stands before what is hashed, so that a digest made for one part of an exact review fits no other part.
 * The deployment makes the same digests with the same tags.
 */
const REVIEW_DIGEST_TAGS = {
  /** Reviews of what a sub-agent wants to change in the knowledge store. */
  child: {
    intent: 'loomwell.child-knowledge.intent.v1',
    preview: 'loomwell.child-knowledge.preview.v1',
    review: 'loomwell.child-knowledge.review.v1',
    envelope: 'loomwell.child-knowledge.envelope.v1',
  },
  /** Reviews of what the agent of a chat wants to change there. */
  main: {
    intent: 'loomwell.main-knowledge.intent.v1',
    preview: 'loomwell.main-knowledge.preview.v1',
    review: 'loomwell.main-knowledge.review.v1',
    descriptor: 'loomwell.main-knowledge.descriptor.v1',
    proposal: 'loomwell.main-knowledge.proposal.v1',
    envelope: 'loomwell.main-knowledge.envelope.v1',
  },
} as const

type ReviewOwner = keyof typeof REVIEW_DIGEST_TAGS
type ReviewPart<Owner extends ReviewOwner> = keyof (typeof REVIEW_DIGEST_TAGS)[Owner]

/** Tells the deployment which plan a person has seen, so that it carries out no other. */
export interface KnowledgeApprovalBinding {
  version: 1
  operation_id: string
  descriptor_sha256: string
  envelope_sha256: string
  exact_hash: string
}

export function reviewDigest<Owner extends ReviewOwner>(
  owner: Owner,
  part: ReviewPart<Owner>,
  value: unknown,
): Promise<string> {
  const tag = String(REVIEW_DIGEST_TAGS[owner][part])
  return sha256(`${tag}\0${canonicalJson(value)}`)
}

/** Whether every value has its digest; a failure on the way counts as no. */
export async function haveDigests<Owner extends ReviewOwner>(
  owner: Owner,
  parts: readonly (readonly [part: ReviewPart<Owner>, value: unknown, digest: string])[],
): Promise<boolean> {
  try {
    for (const [part, value, digest] of parts) {
      if ((await reviewDigest(owner, part, value)) !== digest) return false
    }
    return true
  } catch {
    // Without the means to check it, nothing is proved.
    return false
  }
}
