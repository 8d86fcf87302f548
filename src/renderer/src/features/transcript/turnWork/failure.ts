/*
 * Reduces whatever failure kind a deployment reports to one of a fixed set, and tells a fixed
 * sentence for it, so the reported words themselves do not reach the person.
 */
import { stringField } from '../activities/values'
import type { TurnFailureKind } from './records'

const FAILURE_MESSAGES: Readonly<Record<TurnFailureKind, string>> = {
  provider_error: 'The agent could not finish because the AI provider returned an error.',
  validation_error: 'The agent could not finish because the request could not be completed safely.',
  authorization_error: 'The agent could not finish because authorization was unavailable.',
  approval_denied: 'The agent could not finish because the requested action was not approved.',
  cancelled: 'The agent could not finish because the run was cancelled.',
  timed_out: 'The agent could not finish because the run timed out.',
  internal_error: 'The agent could not finish because an internal error interrupted the run.',
  external_uncertain:
    'The agent could not finish because the outcome of an external action could not be confirmed.',
}

/** What older deployments call the same failures. */
const LEGACY_KINDS: ReadonlyMap<string, TurnFailureKind> = new Map(
  Object.entries<TurnFailureKind>({
    approval_required: 'approval_denied',
    rate_limited: 'provider_error',
    timeout: 'timed_out',
    upstream: 'provider_error',
    unavailable: 'provider_error',
    unknown: 'internal_error',
  }),
)

/**
 * Looks at own keys, so a name that plain objects inherit, such as `constructor`, is not taken for
 * a kind.
 */
const isFailureKind = (kind: string): kind is TurnFailureKind =>
  Object.hasOwn(FAILURE_MESSAGES, kind)

/**
 * Null means that no kind was given; a kind in neither table becomes `internal_error`. `TimeOut`
 * is lowercased to `timeout`, which the older names turn into `timed_out`.
 */
export function normalizeFailureKind(value: unknown): TurnFailureKind | null {
  const kind = stringField(value).toLowerCase()
  if (!kind) return null
  return isFailureKind(kind) ? kind : (LEGACY_KINDS.get(kind) ?? 'internal_error')
}

/** What a person is told of a failed turn, whatever the deployment said. */
export const publicFailureMessage = (kind: unknown): string =>
  FAILURE_MESSAGES[normalizeFailureKind(kind) ?? 'internal_error']
