import { expect, it } from 'vitest'
import { findDeepLinkInArgv, parseIntegrationClaimLink } from './integrationClaimLink'

const parse = (link: string) => parseIntegrationClaimLink(link, 'loomwell')

it.each([
  ['loomwell://integrations/microsoft/claim?claim_id=abc', 'microsoft', 'abc'],
  ['loomwell://integrations/google/claim/?claim_id=x&foo=1', 'google', 'x'],
  ['loomwell:///integrations//google/claim?claim_id=%20x', 'google', ' x'],
])('takes the claim out of %s', (link, provider, claimId) => {
  expect(parse(link)).toEqual({ provider, claimId })
})

it.each([
  'loomwell://integrations/github/claim?claim_id=abc',
  'loomwell://integration/google/claim?claim_id=abc',
  'loomwell://integrations/google/claim/now?claim_id=abc',
  'loomwell://integrations/google/claim?claim_id=%20',
  'loomwell://integrations/google/claim',
  'loomwell-unstable://integrations/google/claim?claim_id=abc',
  'https://integrations/google/claim?claim_id=abc',
  'no link',
])('ignores %s', (link) => {
  expect(parse(link)).toBeNull()
})

it('finds the link among the arguments of a launch', () => {
  const launch = ['--flag', 'LOOMWELL://a', 'loomwell://b', 'loomwell://c']
  expect(findDeepLinkInArgv(launch, 'loomwell')).toBe('loomwell://b')
})
