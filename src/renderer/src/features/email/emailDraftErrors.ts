/*
 * Sorts what went wrong with a draft request into a message for the composer. The tests run from
 * the narrowest case to the widest, and failureMessage gets whatever none of them matched.
 */
import { failureMessage, LoomwellHttpError } from '@renderer/services/loomwell/transport'

export const CHANGED_ELSEWHERE =
  'This draft changed elsewhere. Reload the composer before continuing.'

const isAccessFailure = ({ httpStatus }: LoomwellHttpError) =>
  httpStatus === 401 || httpStatus === 403

/**
 * Status 401 or 403 outranks the code, so a refused request is reported as expired access even
 * when it carries draft_revision_conflict.
 */
export const isRevisionConflict = (failure: unknown): boolean =>
  failure instanceof LoomwellHttpError &&
  failure.code === 'draft_revision_conflict' &&
  !isAccessFailure(failure)

/** Whether the draft was sent or discarded before. */
export const isResolved = (failure: unknown): boolean =>
  failure instanceof LoomwellHttpError && failure.code === 'already_resolved'

export function describeEmailDraftError(failure: unknown, fallback: string): string {
  if (isRevisionConflict(failure)) return CHANGED_ELSEWHERE
  if (failure instanceof LoomwellHttpError && isAccessFailure(failure))
    return 'Email draft access expired. Sign in again, then reopen the composer.'
  if (failure instanceof TypeError)
    return 'Loomwell could not reach the email draft service. Check your connection and try again.'
  return failureMessage(failure, fallback)
}
