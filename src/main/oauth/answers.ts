import {
  filledText,
  flag,
  having,
  listOf,
  nullable,
  positiveNumber,
  text,
} from '@shared/json/checks'
import { isRecord, type JsonRecord } from '@shared/json/records'
import { LoomwellClientError } from '../loomwellClient/transport'

/** What is wrong when an answer does not hold the rule. */
type Rule = readonly [reason: string, holds: (answer: JsonRecord) => boolean]

/** Hands on a sound answer as it came; the first broken rule of another one ends the flow. */
export type ReadAnswer = (answer: unknown) => JsonRecord

const createReader =
  (provider: string, noRecord: string, rules: readonly Rule[]): ReadAnswer =>
  (answer) => {
    const broken = isRecord(answer) ? rules.find(([, holds]) => !holds(answer))?.[0] : noRecord
    if (isRecord(answer) && broken === undefined) return answer
    throw new LoomwellClientError(
      'backend_error',
      `${provider} returned an invalid response: ${broken}`,
    )
  }

const isFilled = (value: unknown) => typeof value === 'string' && value.trim() !== ''

/** The page that the user's browser is sent to. */
const addressRules = (refusal: string): readonly Rule[] => [
  ['authorization URL is missing', ({ url }) => isFilled(url)],
  ['authorization URL is malformed', ({ url }) => URL.canParse(String(url))],
  [refusal, ({ url }) => isSecureAddress(new URL(String(url)))],
]
const isSecureAddress = ({ protocol, username, password }: URL) =>
  protocol === 'https:' && !username && !password

const MIN_SECRET_LENGTH = 32

/** The secret lets this program alone fetch the session, so the browser must never see it. */
const secretRules: readonly Rule[] = [
  [
    'poll_secret is missing',
    ({ poll_secret }) => text(poll_secret) && poll_secret.length >= MIN_SECRET_LENGTH,
  ],
  [
    'poll_secret must not be included in the authorization URL',
    ({ url, poll_secret }) => !new URL(String(url)).href.includes(String(poll_secret)),
  ],
]
const noSecretRule: Rule = [
  'connect flow must not include a poll_secret',
  ({ poll_secret }) => poll_secret === null,
]

export type OAuthIntent = 'login' | 'connect_claim'

const NOT_SECURE = 'authorization URL must be an HTTPS URL'

const startReader = (provider: string, addressRefusal: string) => (intent: OAuthIntent) =>
  createReader(provider, 'expected an object', [
    ...addressRules(addressRefusal),
    ['state is missing', ({ state }) => isFilled(state)],
    ['claim_id is missing', ({ claim_id }) => isFilled(claim_id)],
    [
      'intent or completion does not match the requested flow',
      (answer) => answer.intent === intent && answer.completion === 'browser_poll',
    ],
    ...(intent === 'login' ? secretRules : [noSecretRule]),
  ])

export const validateGoogleOAuthStartResponse = startReader('Google OAuth', NOT_SECURE)
export const validateMicrosoftOAuthStartResponse = startReader(
  'Microsoft OAuth',
  `${NOT_SECURE} without credentials`,
)
export const validateMicrosoftSignInStart = createReader(
  'Microsoft sign-in',
  'expected an object',
  [
    ...addressRules(NOT_SECURE),
    ['transaction_id is missing', ({ transaction_id }) => isFilled(transaction_id)],
    ...secretRules,
  ],
)

const isSession = having({
  tokens: having({
    access_token: filledText,
    refresh_token: filledText,
    expires_in: positiveNumber,
    token_type: filledText,
  }),
  user: having({ id: filledText }),
})

const sessionReader = (provider: string) =>
  createReader(provider, 'session payload is incomplete', [
    ['session payload is incomplete', ({ tokens, user }) => isRecord(tokens) && isRecord(user)],
    ['session payload has the wrong shape', isSession],
  ])

export const validateGoogleLoginResponse = sessionReader('Google OAuth')
export const validateMicrosoftLoginResponse = sessionReader('Microsoft sign-in')

const isStatus = having(
  {
    connected: flag,
    email: nullable(text),
    scopes: listOf(text),
    has_refresh_token: flag,
    needs_reauth: flag,
    connected_at: nullable(text),
    updated_at: nullable(text),
  },
  { configured: flag },
)

const statusReader = (provider: string, name: 'google' | 'microsoft') =>
  createReader(provider, 'integration status is incomplete', [
    [
      'integration status has the wrong shape',
      (answer) => answer.provider === name && isStatus(answer),
    ],
  ])

export const validateGoogleIntegrationStatus = statusReader('Google OAuth', 'google')
export const validateMicrosoftIntegrationStatus = statusReader('Microsoft OAuth', 'microsoft')
