import { expect, it } from 'vitest'
import { testSession } from '@shared/testing/testSession'
import { singleWindowPhase } from './hooks/useSingleWindow'
import { windowScreen, type WindowScreen } from './windowScreen'

const signedIn = {
  configuredBaseUrl: 'https://a.example',
  authScreenStep: 'signin',
  isLoggedIn: true,
} as const
const signedOut = { ...signedIn, isLoggedIn: false }

it.each<[WindowScreen, string, Partial<Parameters<typeof windowScreen>[0]>]>([
  ['workspace', 'a signed-in person', {}],
  ['sign-in', 'a signed-out one, wherever they are', { auth: signedOut }],
  ['register', 'one who opens an account', { auth: signedOut, isRegisterRoute: true }],
  ['workspace', 'one who has an account already', { isRegisterRoute: true }],
  ['connect', 'one without a deployment', { auth: { ...signedOut, configuredBaseUrl: null } }],
  [
    'connect',
    'one whose session is checked',
    { auth: { ...signedOut, authScreenStep: 'checking_session' } },
  ],
  ['opening-chat', 'a window whose only chat is not there yet', { isOpeningChat: true }],
])('shows "%s" to %s', (screen, _who, state) => {
  expect(
    windowScreen({ auth: signedIn, isOpeningChat: false, isRegisterRoute: false, ...state }),
  ).toBe(screen)
})

const session = testSession('https://a.example/v1')
const { userId } = session
const instanceId = 'instance-1'
const here = {
  session,
  activeInstanceId: instanceId,
  authReady: true,
  authScreenStep: 'signin',
} as const
const chat = { role: 'chat', instanceId, userId, conversationId: 'c' } as const
const document = { role: 'document', instanceId, path: 'Plan.md' } as const

it.each([
  ['ready', chat, here],
  ['waiting', chat, { ...here, session: null, authReady: false, activeInstanceId: null }],
  ['waiting', chat, { ...here, session: null, authScreenStep: 'checking_session' as const }],
  ['over', chat, { ...here, session: null }],
  ['over', chat, { ...here, session: { ...session, userId: 'ines' } }],
  ['over', chat, { ...here, activeInstanceId: 'instance-2' }],
  ['ready', document, { ...here, session: { ...session, userId: 'ines' } }],
  ['over', document, { ...here, activeInstanceId: 'instance-2' }],
])('is %s for a window of its own', (phase, bootstrap, auth) => {
  expect(singleWindowPhase(bootstrap, auth)).toBe(phase)
})
