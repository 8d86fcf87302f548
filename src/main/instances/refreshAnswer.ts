import type { ActiveSessionIdentity } from '@shared/bridge'
import { isRecord, recordOf, textOf } from '@shared/json/records'
import { normalizeActiveSessionUser } from '@shared/signIn/identity'

export interface RefreshAnswer {
  accessToken: string
  /** Null when the deployment does not say. */
  expiresIn: number | null
  user: ActiveSessionIdentity
}

/** The refresh token that replaces the used one. It counts even in an otherwise unusable answer. */
export const rotatedRefreshToken = (answer: unknown): string | undefined =>
  isRecord(answer) && isRecord(answer.tokens)
    ? textOf(answer.tokens.refresh_token) || undefined
    : undefined

export function parseRefreshAnswer(answer: unknown): RefreshAnswer {
  const { tokens, user } = recordOf(answer)
  const { access_token, expires_in } = recordOf(tokens)
  const identity = normalizeActiveSessionUser(user)
  if (typeof access_token !== 'string' || !access_token || !identity) {
    throw new Error('The refresh answer holds no session.')
  }
  const expiresIn = typeof expires_in === 'number' && expires_in > 0 ? expires_in : null
  return { accessToken: access_token, expiresIn, user: identity }
}
