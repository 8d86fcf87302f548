/*
 * Words the failure of a review response, from the most specific cause to the most general.
 */
import {
  formatLoomwellError,
  isConflict,
  isOutcomeUnknown,
  LoomwellHttpError,
} from '@renderer/services/loomwell/transport'

/** Why a response was not taken, and what can be done about it. */
export function refusedReview(failure: unknown): string {
  // Status and code must both match; another 422 gets the general wording.
  const isTooLong =
    failure instanceof LoomwellHttpError &&
    failure.httpStatus === 422 &&
    failure.code === 'workflow_review_input_too_large'
  if (isTooLong)
    return 'This response and preceding work are too large to continue. Shorten your response.'
  // A conflict also makes createReviewAnswer read the review again, so the text can point to the
  // state below.
  if (isConflict(failure))
    return 'This step changed. Your draft has been kept; the current Run state is shown below.'
  const reason = formatLoomwellError(failure)
  return isOutcomeUnknown(failure)
    ? `Your response could not be confirmed. Retry the same response; your draft has been kept. ${reason}`
    : `Your response was not accepted. Your draft has been kept. ${reason}`
}
