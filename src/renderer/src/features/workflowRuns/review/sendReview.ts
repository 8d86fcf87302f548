import { uniqueId } from '@shared/ids/uniqueId'
import { formatLoomwellError, LoomwellHttpError } from '@renderer/services/loomwell/transport'
import type {
  WorkflowReview,
  WorkflowReviewResponse,
} from '@renderer/services/loomwell/workflows/runRecords'

/** A response, and the wait that it answers. */
export interface ReviewIntent {
  waitSeq: number
  response: WorkflowReviewResponse
}

export const newIntent = (
  { state_generation, records }: WorkflowReview,
  choice: string,
  response_text: string,
): ReviewIntent => ({
  waitSeq: records[0]?.wait_seq ?? 0,
  response: {
    expected_state_generation: state_generation,
    idempotency_key: uniqueId(),
    choice,
    response_text,
  },
})

interface ReviewRefusal {
  /** The next try is another response. Otherwise the same one has to be sent again. */
  isOver: boolean
  /** The run has gone on without it. */
  hasChanged: boolean
  message: string
}

/** Why a response was not taken, and what can be done about it. */
export function refusedReview(failure: unknown): ReviewRefusal {
  const { httpStatus, code } =
    failure instanceof LoomwellHttpError ? failure : { httpStatus: 0, code: undefined }
  if (httpStatus === 422 && code === 'workflow_review_input_too_large')
    return {
      isOver: true,
      hasChanged: false,
      message: 'This response and preceding work are too large to continue. Shorten your response.',
    }
  if (httpStatus === 409)
    return {
      isOver: true,
      hasChanged: true,
      message: 'This step changed. Your draft has been kept; the current Run state is shown below.',
    }
  return {
    isOver: false,
    hasChanged: false,
    message: `Your response could not be confirmed. Retry the same response; your draft has been kept. ${formatLoomwellError(failure)}`,
  }
}
