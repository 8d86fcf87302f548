/*
 * Pins down when a token is refreshed, how long to wait after failures, and which errors mean that
 * the sign-in itself was refused.
 */
import { LoomwellClientError } from '@main/loomwellClient/transport'
import { expect, it } from 'vitest'
import { isInvalidGrant, refreshBackoffMs, refreshIntervalMs } from './refreshRules'

// Four fifths of the lifetime, held between a minute and twelve hours: 3600 s gives 2880 s, while
// 30 s would give 24 s and is raised to 60.
it.each([
  ['an hour', 3600, 2_880_000],
  ['half a minute', 30, 60_000],
  ['90 days', 90 * 86_400, 43_200_000],
  ['unknown', null, 60_000],
])('refreshes a token that lives %s in time', (_, expiresIn, wait) => {
  expect(refreshIntervalMs(expiresIn)).toBe(wait)
})

it('waits longer after each failure, up to a minute and a fifth', () => {
  // The sixth failure would give 64,000 ms and is capped at 60,000, before jitter.
  const bases = [2000, 4000, 8000, 16_000, 32_000, 60_000, 60_000]
  bases.forEach((base, index) => {
    const wait = refreshBackoffMs(index + 1)
    expect(wait).toBeGreaterThanOrEqual(base)
    expect(wait).toBeLessThan(base * 1.2)
  })
})

// The status decides for `validation_failed`: 400 is a refusal, 422 is not. A plain error is
// judged by its message alone.
it.each([
  [new LoomwellClientError('session_over', 'Gone', 401), true],
  [new LoomwellClientError('unauthorized', 'No', 403), true],
  [new LoomwellClientError('validation_failed', 'Bad token', 400), true],
  [new LoomwellClientError('validation_failed', 'Bad token', 422), false],
  [new LoomwellClientError('invalid_grant', 'Over', 409), true],
  [new LoomwellClientError('backend_error', 'Loomwell request timed out'), false],
  [new Error('token has been revoked'), true],
])('tells a refused sign-in from a passing trouble: %s', (error, isRefused) => {
  expect(isInvalidGrant(error)).toBe(isRefused)
})
