import { type Checked, filledText, having, safeInteger } from '@shared/json/checks'

const counted = safeInteger(1)

const isTarget = having(
  {
    runId: filledText,
    /** Whose workflow it is, on which deployment: nobody else may be taken there. */
    ownerId: filledText,
    deployment: filledText,
  },
  {
    nodeId: filledText,
    waitSeq: counted,
    /** The run's state when the notice was sent. */
    noticeGeneration: counted,
  },
)

/** The step of a workflow run that waits for the person's review. */
export type WorkflowReviewAlertTarget = Checked<typeof isTarget>

/** Accepts a target only for this person on this deployment. */
export const workflowReviewAlertTarget = (
  value: unknown,
  ownerId: string,
  deployment: string,
): WorkflowReviewAlertTarget | null =>
  isTarget(value) && value.ownerId === ownerId && value.deployment === deployment ? value : null
