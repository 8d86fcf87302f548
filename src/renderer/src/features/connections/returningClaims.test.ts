import { expect, it } from 'vitest'
import { createReturningClaims, parseIntegrationClaim } from './returningClaims'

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

it('hands out a claim once, to whoever was signed in when it came', () => {
  const claims = createReturningClaims()
  const [maria, ines] = [{ userId: 'maria' }, { userId: 'ines' }]
  const claim = { provider: 'google', claimId: 'c1' } as const
  claims.receive(claim, maria)
  expect([claims.take(maria), claims.take(maria)]).toEqual([claim, null])
  claims.receive(claim, maria)
  expect([claims.take(ines), claims.take(maria)]).toEqual([null, null])
  // A window that a link has opened does not know yet who is signed in.
  claims.receive(claim, undefined)
  expect(claims.take(ines)).toEqual(claim)
})
