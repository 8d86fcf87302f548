/*
 * Checks both halves of a returning claim: that a payload is reduced to its known fields or
 * refused, and that a claim is handed out no more than once.
 */
import { expect, it } from 'vitest'
import { createReturningClaims, parseReturningClaim } from './returningClaims'

const claim = {
  provider: 'google',
  claimId: 'c1',
  instanceId: 'northlight',
  userId: 'maria',
} as const

it.each([
  [{ ...claim, extra: true }, claim],
  [{ ...claim, provider: 'github' }, undefined],
  [{ ...claim, claimId: '' }, undefined],
  [{ ...claim, userId: 7 }, undefined],
  [null, undefined],
])('reads the claim in %j as %j', (payload, expected) => {
  expect(parseReturningClaim(payload)).toEqual(expected)
})

it('hands out a claim once, at the deployment where it was begun', () => {
  const claims = createReturningClaims()
  const [northlight, harbour] = [{ instanceId: 'northlight' }, { instanceId: 'harbour' }]
  claims.receive(claim)
  expect([claims.take(northlight), claims.take(northlight)]).toEqual([claim, null])
  claims.receive(claim)
  // Asking from harbour uses the claim up as well, so northlight gets null afterwards.
  expect([claims.take(harbour), claims.take(northlight)]).toEqual([null, null])
})
