import { LoomwellClientError } from '@main/loomwellClient/transport'
import type { ActiveSessionIdentity } from '@shared/bridge'
import { isRecord, textOf } from '@shared/json/records'
import { backoff } from '@shared/time/backoff'
import { normalizeActiveSessionUser } from './identity'

export const MAX_REFRESH_INTERVAL_MS = 720 * 60_000
const MIN_REFRESH_INTERVAL_MS = 60_000
const REFRESH_FRACTION = 0.8

export const INVALID_GRANT_MAX_RETRIES = 1
export const INVALID_GRANT_RETRY_DELAY_MS = 3000

const REFRESH_RETRY = { baseMs: 1000, maxExponent: 6, ceilingMs: 60_000, jitter: 0.2 }

/** Attempts are counted from 1, the first failure. */
export const refreshBackoffMs = (attempt: number): number => backoff(attempt, REFRESH_RETRY)

export const shouldRetryInvalidGrant = (priorRetries: number): boolean =>
  priorRetries < INVALID_GRANT_MAX_RETRIES

/** When to refresh a token that lives this many seconds. */
export function refreshIntervalMs(expiresIn: number | null): number {
  const wanted = (expiresIn ?? 0) * 1000 * REFRESH_FRACTION
  return Math.min(MAX_REFRESH_INTERVAL_MS, Math.max(MIN_REFRESH_INTERVAL_MS, wanted))
}

/** Whether the deployment refused the refresh token itself; everything else passes with time. */
export function isInvalidGrant(error: unknown): boolean {
  if (error instanceof LoomwellClientError) {
    const { code, status } = error
    if (status === 401 || code === 'unauthorized' || code === 'invalid_grant') return true
    if (status === 400 && code === 'validation_failed') return true
  }
  return error instanceof Error && /invalid_grant|token has been revoked/.test(error.message)
}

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
  const { tokens, user } = isRecord(answer) ? answer : {}
  const { access_token, expires_in } = isRecord(tokens) ? tokens : {}
  const identity = normalizeActiveSessionUser(user)
  if (typeof access_token !== 'string' || !access_token || !identity) {
    throw new Error('The refresh answer holds no session.')
  }
  const expiresIn = typeof expires_in === 'number' && expires_in > 0 ? expires_in : null
  return { accessToken: access_token, expiresIn, user: identity }
}
