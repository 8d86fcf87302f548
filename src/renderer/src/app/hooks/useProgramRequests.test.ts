/*
 * Feeds a table of payloads to the parser: extra fields are to be dropped, and another provider or
 * an unusable id is to give null.
 */
import { expect, it } from 'vitest'
import { parseIntegrationClaim } from './useProgramRequests'

it.each([
  [
    { provider: 'google', claimId: 'c1', extra: true },
    { provider: 'google', claimId: 'c1' },
  ],
  [{ provider: 'github', claimId: 'c1' }, null],
  [{ provider: 'google', claimId: '' }, null],
  [{ provider: 'google', claimId: 7 }, null],
  [null, null],
])('reads the claim in %j as %j', (payload, claim) => {
  expect(parseIntegrationClaim(payload)).toEqual(claim)
})
