import type { ActiveSessionIdentity } from '@shared/bridge'
import { normalizeActiveSessionUser } from '@shared/signIn/identity'
import type { CurrentUser } from './authRecords'

export const identityToCurrentUser = (identity: ActiveSessionIdentity): CurrentUser => ({
  ...identity,
  effective_timezone: identity.effective_timezone ?? 'UTC',
})

/** The user in an answer of the deployment; null when it names none. */
export function parseCurrentUser(value: unknown): CurrentUser | null {
  const identity = normalizeActiveSessionUser(value)
  return identity && identityToCurrentUser(identity)
}
