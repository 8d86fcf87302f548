/**
 * What stands before a value when an exact knowledge review is hashed, so that no digest
 * of one part can pass for another. Deployments use the same texts; they never change.
 */
export const REVIEW_DIGEST_TAGS = {
  child: {
    intent: 'loomwell.child-knowledge.intent.v1',
    preview: 'loomwell.child-knowledge.preview.v1',
    review: 'loomwell.child-knowledge.review.v1',
    envelope: 'loomwell.child-knowledge.envelope.v1',
  },
  main: {
    intent: 'loomwell.main-knowledge.intent.v1',
    preview: 'loomwell.main-knowledge.preview.v1',
    review: 'loomwell.main-knowledge.review.v1',
    descriptor: 'loomwell.main-knowledge.descriptor.v1',
    proposal: 'loomwell.main-knowledge.proposal.v1',
    envelope: 'loomwell.main-knowledge.envelope.v1',
  },
} as const
