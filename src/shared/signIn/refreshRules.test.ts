import { expect, it } from 'vitest'
import { parseLoomwellFailure } from '../loomwellProtocol'
import { isInvalidGrant, refreshBackoffMs, refreshIntervalMs } from './refreshRules'

it.each([
  ['an hour', 3600, 2_880_000],
  ['half a minute', 30, 60_000],
  ['90 days', 90 * 86_400, 43_200_000],
  ['unknown', null, 60_000],
])('refreshes a token that lives %s in time', (_, expiresIn, wait) => {
  expect(refreshIntervalMs(expiresIn)).toBe(wait)
})

it('waits longer after each failure, up to a minute and a fifth', () => {
  const bases = [2000, 4000, 8000, 16_000, 32_000, 60_000, 60_000]
  bases.forEach((base, index) => {
    const wait = refreshBackoffMs(index + 1)
    expect(wait).toBeGreaterThanOrEqual(base)
    expect(wait).toBeLessThan(base * 1.2)
  })
})

const failure = (code: string, status?: number) => Object.assign(new Error('No'), { code, status })

it.each([
  [failure('session_over', 401), true],
  [failure('unauthorized', 403), true],
  [failure('validation_failed', 400), true],
  [failure('validation_failed', 422), false],
  [failure('invalid_grant', 409), true],
  [failure('backend_error'), false],
  [new Error('token has been revoked'), true],
  // What a gateway says, for instance to whoever has left the company's network.
  [parseLoomwellFailure(403, 'Forbidden'), false],
  [parseLoomwellFailure(401, '<html>Sign in</html>'), false],
  [parseLoomwellFailure(400, '<html>Header too large</html>'), false],
])('tells a refused sign-in from a passing trouble: %s', (error, isRefused) => {
  expect(isInvalidGrant(error)).toBe(isRefused)
})
