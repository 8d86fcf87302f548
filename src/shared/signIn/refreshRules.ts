import { isRecord } from '../json/records'
import { backoff } from '../time/backoff'

// The main process and web pages keep a sign-in alive by the same rules.

const MAX_REFRESH_INTERVAL_MS = 720 * 60_000
const MIN_REFRESH_INTERVAL_MS = 60_000
const REFRESH_FRACTION = 0.8

const INVALID_GRANT_MAX_RETRIES = 1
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
  if (!isRecord(error)) return false
  const { code, status, message } = error
  if (status === 401 || code === 'unauthorized' || code === 'invalid_grant') return true
  if (status === 400 && code === 'validation_failed') return true
  return /invalid_grant|token has been revoked/.test(String(message))
}
