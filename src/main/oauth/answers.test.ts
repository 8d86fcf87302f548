import { expect, it } from 'vitest'
import {
  validateGoogleIntegrationStatus,
  validateGoogleLoginResponse,
  validateGoogleOAuthStartResponse,
  validateMicrosoftIntegrationStatus,
  validateMicrosoftLoginResponse,
  validateMicrosoftOAuthStartResponse,
  validateMicrosoftSignInStart,
} from './answers'

const secret = 's'.repeat(32)
const login = {
  url: 'https://accounts.example/allow?state=a%20b',
  state: 'a b',
  claim_id: 'c',
  transaction_id: 't',
  intent: 'login',
  completion: 'browser_poll',
  poll_secret: secret,
}
const connection = { ...login, intent: 'connect_claim', poll_secret: null }
const readers = {
  'Google OAuth': validateGoogleOAuthStartResponse('login'),
  'Microsoft OAuth': validateMicrosoftOAuthStartResponse('connect_claim'),
  'Microsoft sign-in': validateMicrosoftSignInStart,
}

it.each([
  ['Google OAuth', [], 'expected an object'],
  ['Google OAuth', { ...login, url: ' ' }, 'authorization URL is missing'],
  ['Google OAuth', { ...login, url: 'accounts' }, 'authorization URL is malformed'],
  ['Google OAuth', { ...login, url: 'http://a.b' }, 'authorization URL must be an HTTPS URL'],
  [
    'Microsoft OAuth',
    { ...connection, url: 'https://user@a.b' },
    'authorization URL must be an HTTPS URL without credentials',
  ],
  ['Google OAuth', { ...login, state: '' }, 'state is missing'],
  ['Google OAuth', { ...login, claim_id: 5 }, 'claim_id is missing'],
  ['Google OAuth', connection, 'intent or completion does not match the requested flow'],
  ['Google OAuth', { ...login, poll_secret: 's'.repeat(31) }, 'poll_secret is missing'],
  [
    'Google OAuth',
    { ...login, url: `https://a.b/?s=${secret}` },
    'poll_secret must not be included in the authorization URL',
  ],
  [
    'Microsoft OAuth',
    { ...connection, poll_secret: '' },
    'connect flow must not include a poll_secret',
  ],
  ['Microsoft sign-in', { ...login, transaction_id: ' ' }, 'transaction_id is missing'],
] as const)('%s refuses to begin with %j', (provider, answer, reason) => {
  expect(() => readers[provider](answer)).toThrow(
    expect.objectContaining({
      code: 'backend_error',
      status: undefined,
      message: `${provider} returned an invalid response: ${reason}`,
    }),
  )
})

const tokens = { access_token: 'a', refresh_token: 'r', expires_in: 60, token_type: 'bearer' }
const session = { tokens, user: { id: 'u' }, more: true }
const status = {
  connected: true,
  provider: 'google',
  email: null,
  scopes: ['openid'],
  has_refresh_token: true,
  needs_reauth: false,
  connected_at: null,
  updated_at: null,
}

it('hands on sound answers whole', () => {
  expect(validateGoogleLoginResponse(session)).toBe(session)
  expect(validateGoogleIntegrationStatus(status)).toBe(status)
})

it.each([
  [
    'session payload is incomplete',
    'Microsoft sign-in',
    validateMicrosoftLoginResponse,
    { tokens },
  ],
  [
    'session payload has the wrong shape',
    'Google OAuth',
    validateGoogleLoginResponse,
    { ...session, tokens: { ...tokens, expires_in: 0 } },
  ],
  ['integration status is incomplete', 'Google OAuth', validateGoogleIntegrationStatus, null],
  [
    'integration status has the wrong shape',
    'Google OAuth',
    validateGoogleIntegrationStatus,
    { ...status, email: undefined },
  ],
  [
    'integration status has the wrong shape',
    'Microsoft OAuth',
    validateMicrosoftIntegrationStatus,
    status,
  ],
] as const)('says that the %s of %s', (reason, provider, validate, answer) => {
  expect(() => validate(answer)).toThrow(`${provider} returned an invalid response: ${reason}`)
})
