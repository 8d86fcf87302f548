import { flag, having, oneOf, wholeNumber, type Checked } from '@shared/json/checks'

const isAutoReviewStatus = having({ configured: flag, acknowledged: flag })
const isApproveStatus = having({
  approve_mode: oneOf(['manual', 'auto_review', 'always']),
  auto_review: isAutoReviewStatus,
  switching_available: flag,
  approval_policy_generation: wholeNumber(),
})

/** Whether the deployment has a reviewer that decides in a person's place, and why not. */
export type AutoReviewStatus = Checked<typeof isAutoReviewStatus> & { reason?: string }

/** Who approves what the agent of a conversation wants to do, and what waits for an answer. */
export type ChatApproveStatus = Checked<typeof isApproveStatus> & {
  auto_review: AutoReviewStatus
  /** Read by the cards that show them. */
  pending_human_proposals?: readonly unknown[]
  pending_background_approvals?: readonly unknown[]
  active_turn?: { turn_id: string } | null
}

export { isApproveStatus, isAutoReviewStatus }
