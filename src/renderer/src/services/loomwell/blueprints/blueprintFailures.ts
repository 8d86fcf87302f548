import { isOverdue } from '@shared/async/timeLimit'
import { InvalidAnswerError } from '../invalidAnswer'
import {
  formatLoomwellError,
  isNotOffered,
  isUnreachable,
  LoomwellHttpError,
  ownWords,
} from '../transport'

const codeOf = (failure: unknown) =>
  failure instanceof LoomwellHttpError ? failure.code : undefined

/** Whether the repository has another version of the blueprint than the one that a person has looked at. */
export const hasBlueprintChanged = (failure: unknown): boolean =>
  ['blueprint_preflight_stale', 'generation_changed'].includes(codeOf(failure) ?? '')

/** Whether something else has taken a place since the installation was planned. */
export const isDestinationTaken = (failure: unknown): boolean =>
  codeOf(failure) === 'blueprint_path_conflict'

const UNREACHABLE = 'Blueprint Repository could not be reached. Retry later.'

/** What people read when a request about blueprints has failed. */
export function wordBlueprintFailure(failure: unknown): string {
  if (isOverdue(failure)) return 'Blueprint loading took too long. Retry to try again.'
  if (isUnreachable(failure)) return UNREACHABLE
  if (failure instanceof InvalidAnswerError || failure instanceof SyntaxError) {
    return 'Blueprint Repository returned malformed data. Retry later.'
  }
  if (!(failure instanceof LoomwellHttpError)) return 'Blueprint request failed. Retry later.'
  const { code, httpStatus } = failure
  switch (code) {
    case 'blueprint_preflight_stale':
      return 'The Blueprint changed while you were reviewing it. Run preflight again before installing.'
    case 'blueprint_path_conflict':
      return 'One or more destination paths are no longer available. Review the conflicts and preflight again.'
    case 'unauthorized':
    case 'repository_auth_invalid':
      return 'Blueprint Repository authorization failed. Ask an admin to replace the Customer API key.'
    case 'validation_failed':
      return formatLoomwellError(failure)
  }
  if (isNotOffered(failure)) return 'Blueprints are not available on this Deployment.'
  if (httpStatus >= 500 || httpStatus === 408) return UNREACHABLE
  return ownWords(failure)
}
