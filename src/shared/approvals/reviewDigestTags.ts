/**
 * Stands before what is hashed, so that a digest made for one part of an exact review fits no other part.
 * The deployment makes the same digests with the same tags.
 */
export const REVIEW_DIGEST_TAGS = {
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

export type ReviewOwner = keyof typeof REVIEW_DIGEST_TAGS
export type ReviewPart<Owner extends ReviewOwner> = keyof (typeof REVIEW_DIGEST_TAGS)[Owner]
