/*
 * Drives session controllers against two sample deployments that really answer over the network,
 * and checks both what the page shows and what was sent. `browser` holds the stored values that
 * outlive a page, and `page` is the window under test; `open`, `connect` and `signIn` work on
 * these two. Timed work such as renewing a token moves with the page's test clock, while the
 * answers take real time, so several tests advance the clock in small steps inside a wait.
 */
import { SAMPLE_PASSWORD, type SampleDeployment } from '@loomwell/sample-deployment'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import { connectAsPage } from '@renderer/services/session/testing/signIn'
import type { OpenPopup } from './providerSignIn'
import { memoryValues, openTestWindow, submit, type TestWindow } from './testing/window'

const MARIA = 'maria@northlight.example'

let browser: StoredValues
let page: TestWindow

/**
 * Both deployments serve the whole file. Accounts, sessions and settings therefore carry over from
 * one test to the next, while the recorded traffic is cleared before each, so that requests can be
 * counted per test.
 */
const a = await startDeployment({ registration: 'open' })
const b = await startDeployment()
beforeEach(() => {
  browser = memoryValues()
  a.traffic.clear()
  b.traffic.clear()
})
afterEach(() => {
  page.close()
  a.faults.clear()
})

/**
 * Replaces `page` without closing the one before, so whoever opens a second page has to close the
 * first.
 */
function open(options: Partial<Parameters<typeof openTestWindow>[0]> = {}) {
  page = openTestWindow({ localValues: browser, ...options })
}
/**
 * Only `browser` carries over: the new page gets fresh session values and a clock of its own.
 */
async function reload() {
  page.close()
  open()
  await page.until((state) => state.authReady)
}
const connect = (address: string) => {
  page.auth.setLoomwellUrlInput(address)
  return page.auth.submitLoomwellUrl(submit)
}
/**
 * The blanks around the address are there on purpose, since the login request is expected to carry
 * it without them. The password goes in untouched.
 */
const signIn = (password = SAMPLE_PASSWORD) => {
  page.auth.setLoginEmail(` ${MARIA} `)
  page.auth.setLoginPassword(password)
  return page.auth.submitLogin(submit)
}
const refreshTokensSentTo = (deployment: SampleDeployment) =>
  deployment.traffic.to('POST', '/v1/auth/refresh').map(({ body }) => body)

describe('a web page', () => {
  it('keeps a sign-in through a reload, and renews it in time', async () => {
    open()
    expect(page.state()).toMatchObject({ authScreenStep: 'connect', authReady: true })
    await connect(a.origin)
    await signIn()
    await reload()
    expect(page.state()).toMatchObject({ isLoggedIn: true, configuredBaseUrl: a.origin })

    const { session, accessToken } = page.state()
    // 3600 × 800 ms is 2,880,000 ms, or 48 minutes: enough for the page to renew the token by
    // itself.
    await page.clock.advance(3600 * 800)
    await page.until((state) => state.accessToken !== accessToken)
    // The very same object is expected: a renewal changes the token but must not look like a new
    // session to those who compare by identity.
    expect(page.state().session).toBe(session)
    await reload()
    expect(page.state().isLoggedIn).toBe(true)
  })

  it('survives any number of quick reloads, which renew nothing', async () => {
    open()
    await connect(a.origin)
    await signIn()
    const { currentUser } = page.state()
    // A changed name shows whether the user is restored with later edits, and not just as the
    // login answered.
    if (currentUser) page.auth.setCurrentUser({ ...currentUser, full_name: 'Maria L.' })
    // No waiting in between, so a page may be closed while it is still restoring the sign-in.
    for (let reloads = 0; reloads < 3; reloads += 1) {
      page.close()
      open()
    }
    await page.until(({ session }) => session !== null)
    expect(page.state().currentUser?.full_name).toBe('Maria L.')
    expect(refreshTokensSentTo(a)).toEqual([])
  })

  it.each([
    ['wait for each other', true],
    ['cannot wait for each other', false],
  ])('renews once for all pages of a browser, when they %s', async (_, hasLocks) => {
    // Without a real lock the work runs at once, so both pages may ask for a renewal. They still
    // have to end up with the same token, but the number of requests is checked only for the case
    // with locks.
    if (!hasLocks) browser = { ...browser, withLock: (_key, run) => run() }
    open()
    await connect(a.origin)
    await signIn()
    const { accessToken } = page.state()
    // The shared clock makes the renewal due on both pages at the same moment.
    const other = openTestWindow({ localValues: browser, clock: page.clock })
    // `afterEach` closes only `page`, so a second window needs its own clean-up.
    onTestFinished(other.close)
    await other.until(({ session }) => session !== null)
    // The delay keeps one page's renewal under way while the other page's falls due.
    a.faults.add({ path: '/v1/auth/refresh', delayMs: 30 })
    await page.clock.advance(3600 * 800)
    await vi.waitUntil(async () => {
      await page.clock.advance(1000)
      return [page, other].every((each) => each.state().accessToken !== accessToken)
    })
    expect(other.state().accessToken).toBe(page.state().accessToken)
    // The one entry is the sign-in itself; a renewal is not reported to the host as a change of
    // session.
    expect(page.sessions).toHaveLength(1)
    if (hasLocks) expect(refreshTokensSentTo(a)).toHaveLength(1)
  })

  it('shows the sign-in screen when the deployment has ended the sign-in', async () => {
    open()
    await connect(a.origin)
    await signIn()
    // This ends the session on the deployment's side only, so the page still believes in its
    // sign-in until it next asks for a token.
    a.sessions.revokeUser(page.state().session?.userId ?? '')
    await page.clock.advance(3600 * 800)
    await vi.waitUntil(() => refreshTokensSentTo(a).length === 1)
    // Having sent one renewal is not enough to sign the person out; by the time that happens,
    // exactly two have gone out.
    expect(page.state().isLoggedIn).toBe(true)
    await vi.waitUntil(async () => {
      await page.clock.advance(3000)
      return !page.state().isLoggedIn
    })
    expect(page.state()).toMatchObject({ authScreenStep: 'signin', configuredBaseUrl: a.origin })
    expect(refreshTokensSentTo(a)).toHaveLength(2)
  })

  it('sends a request again when its token has run out, and asks for a sign-in when that has ended', async () => {
    open()
    await connect(a.origin)
    await signIn()
    const { session } = page.state()
    if (!session) throw new Error('Nobody is signed in.')
    const readProjects = () => connectAsPage(session).fetchLoomwellJson('/chat-projects')
    // Both reads start with a token that the deployment no longer takes, yet they have to share a
    // single renewal.
    a.sessions.expireAccessTokens(session.userId)
    await expect(Promise.all([readProjects(), readProjects()])).resolves.toHaveLength(2)
    expect(refreshTokensSentTo(a)).toHaveLength(1)

    a.sessions.revokeUser(session.userId)
    await expect(readProjects()).rejects.toMatchObject({ httpStatus: 401 })
    // The failed read rejects for its caller first; the page follows once its clock moves on.
    await vi.waitUntil(async () => {
      await page.clock.advance(3000)
      return !page.state().isLoggedIn
    })
  })

  it('never shows a sign-in to another deployment', async () => {
    open()
    await connect(a.origin)
    await signIn()
    // With the health check failing, the reloaded page cannot reach `a` and stays on the address
    // form while the sign-in for `a` is still stored.
    a.faults.add({ path: '/v1/health', answer: { status: 503 } })
    await reload()
    expect(page.state()).toMatchObject({ authScreenStep: 'connect', isLoggedIn: false })
    expect(page.state().loomwellUrlError).not.toBe('')
    await connect(b.origin)
    expect(page.state()).toMatchObject({ authScreenStep: 'signin', isLoggedIn: false })
    // Checks the traffic as well as the screen: the refresh token from `a` must not even be sent
    // to `b`.
    expect(refreshTokensSentTo(b)).toEqual([])
  })

  it('loses no sign-in when the person goes back while it is restored', async () => {
    open()
    await connect(a.origin)
    await signIn()
    page.close()
    // The request is recorded but gets no answer until the returned function is called.
    const answer = a.faults.hold({ path: '/v1/auth/refresh' })
    // An hour after the sign-in the page has to renew the token before it can restore the session,
    // which gives the test a moment to go back in.
    const anHourLater = createTestClock(page.clock.now() + 3600_000)
    open({ clock: anHourLater })
    await vi.waitUntil(() => refreshTokensSentTo(a).length === 1)
    page.auth.backFromConnecting()
    expect(page.state()).toMatchObject({ authScreenStep: 'connect', isLoggedIn: false })
    // The late answer may arrive while the person is already connecting again. They must be signed
    // in without a password, so the renewed sign-in was not lost with the abandoned attempt.
    answer()
    await connect(a.origin)
    expect(page.state().isLoggedIn).toBe(true)
  })

  it('ends the sign-in on every page of the browser when somebody logs out on one', async () => {
    open()
    await connect(a.origin)
    await signIn()
    const other = openTestWindow({ localValues: browser })
    await other.until(({ session }) => session !== null)
    await page.auth.logout()
    await other.until(({ session }) => session === null)
    expect(other.state()).toMatchObject({ authScreenStep: 'signin', configuredBaseUrl: a.origin })
    other.close()
  })

  it('listens to the workspace once, in the newest protocol that the deployment speaks', async () => {
    open()
    await connect(a.origin)
    await signIn()
    const subscriptions = () =>
      a.traffic.frames.filter(({ path, from }) => path === '/v1/events' && from === 'client')
    // Matching against an array of one also checks the length, so a second subscription would not
    // pass.
    await expect.poll(subscriptions).toMatchObject([{ frame: { workflow_protocol: 3 } }])
  })

  it('forgets the sign-in at once when somebody logs out, also while the deployment does not answer', async () => {
    open()
    await connect(a.origin)
    await signIn()
    const answer = a.faults.hold({ path: '/v1/auth/logout' })
    // Resolves although the deployment's answer is still held back, so logging out must not wait
    // for it.
    await page.auth.logout()
    expect(page.state()).toMatchObject({ session: null, loomwellUrlInput: a.origin })
    expect(page.host.navigate).toHaveBeenLastCalledWith('/', { replace: true })
    // Polled because the request may reach the deployment after `logout` has resolved.
    await expect.poll(() => a.traffic.to('POST', '/v1/auth/logout')).toHaveLength(1)
    // Connecting again before the answer is in shows that nothing is left from which the sign-in
    // could be restored.
    await connect(a.origin)
    expect(page.state().isLoggedIn).toBe(false)
    answer()
  })
})

describe('signing in', () => {
  it('sends a password as it was typed, blanks included', async () => {
    open()
    await connect(a.origin)
    // Blanks alone count as no password and are refused without a request, so the traffic below
    // holds just the second attempt. That one keeps its leading blank and is therefore wrong.
    await signIn('   ')
    expect(page.state().loginError).toBe('Enter email and password.')
    await signIn(` ${SAMPLE_PASSWORD}`)
    expect(a.traffic.to('POST', '/v1/auth/login').map(({ body }) => body)).toEqual([
      { email: MARIA, password: ` ${SAMPLE_PASSWORD}` },
    ])
    expect(page.state().loginError).toBe('Invalid email or password.')
  })

  it('keeps no password for another deployment than it was typed for', async () => {
    open()
    await connect(a.origin)
    await signIn('mistyped')
    page.auth.editLoomwellUrl()
    await connect(b.origin)
    expect(page.state()).toMatchObject({ loginPassword: '', loginError: '' })
  })

  it.each([
    ['', 'Enter your Loomwell URL.'],
    ['ftp://a.example', 'Enter a valid Loomwell URL.'],
  ])('refuses the address %j before anything is asked', async (address, refusal) => {
    open()
    await connect(address)
    expect(page.state()).toMatchObject({ authScreenStep: 'connect', loomwellUrlError: refusal })
  })

  // The middle three are paths only at first sight. A browser reads a backslash like a slash and
  // drops a tab, so `/\` and `/<tab>/` both turn into `//`, which begins another host's address.
  it.each([
    ['/files?space=a', '/files?space=a'],
    ['//evil.example', undefined],
    ['/\\evil.example', undefined],
    ['/\t/evil.example', undefined],
    ['https://evil.example', undefined],
  ])('goes on to %j only within the program', async (redirect, target) => {
    open({ locationSearch: `?login=1&redirect=${encodeURIComponent(redirect)}` })
    await connect(a.origin)
    await signIn()
    const navigations = vi.mocked(page.host.navigate).mock.calls.map(([to]) => to)
    // A refused target leads to no navigation at all, not to one to some default page.
    expect(navigations).toEqual(target ? [target] : [])
  })
})

it('finishes a registration after a reload, also one that was begun before', async () => {
  // Handed to both pages, because a registration under way is kept here and `reload` would give
  // the new page empty values.
  const sessionValues = memoryValues()
  const register = async () => {
    page.auth.setRegisterEmail(' New@Northlight.example ')
    page.auth.setRegisterPassword('correct horse 7')
    await page.auth.submitRegister(submit)
  }
  open({ sessionValues })
  await connect(a.origin)
  await register()
  expect(page.state()).toMatchObject({ registrationChallengePending: true, registerPassword: '' })
  page.close()
  open({ sessionValues })
  await page.until((state) => state.authReady)
  expect(page.state().registrationChallengePending).toBe(true)

  // Dropping the challenge and registering the same address again is the case of a registration
  // begun before: the deployment still knows it and the page has to say so.
  page.auth.restartRegistration()
  expect(page.state().registrationChallengePending).toBe(false)
  await register()
  expect(page.state().registrationVerificationNotice).toContain('still awaiting verification')
  // Five digits are refused with a message, and the registration can still be finished afterwards.
  await page.auth.verifyRegistrationCode('12345')
  expect(page.state().registrationVerificationError).toBe('Enter the six-digit verification code.')
  // Registering twice may have sent more than one mail, so the newest code is taken.
  await page.auth.verifyRegistrationCode(a.mail.mails.at(-1)?.code ?? '')
  expect(page.state()).toMatchObject({ isLoggedIn: true, registrationChallengePending: false })
  expect(page.state().currentUser?.email).toBe('new@northlight.example')
})

describe('signing in with an account elsewhere', () => {
  const popupOf = (shown: (url: string, popup: { isClosed: boolean }) => void) => {
    const popup = { isClosed: false }
    const openPopup: OpenPopup = () => ({
      isClosed: () => popup.isClosed,
      show: (url) => shown(url, popup),
      close() {
        popup.isClosed = true
      },
    })
    return { popup, openPopup }
  }
  /** Lets the half seconds between two questions pass as fast as the answers come. */
  async function settle(signingIn: Promise<void>) {
    let isSettled = false
    void signingIn.finally(() => {
      isSettled = true
    })
    await vi.waitUntil(async () => {
      // Each look moves the clock by one polling interval, while the real time between looks lets
      // the answers arrive.
      await page.clock.advance(500)
      return isSettled
    })
  }

  it('waits for the person, also when they close the window themselves', async () => {
    const { popup, openPopup } = popupOf((url, shown) => {
      // A real timer, not the test clock, so the page may ask a few times before there is a
      // decision. The window closes right after it, and the page must not take that for a
      // cancelled sign-in.
      setTimeout(() => {
        a.providers.decide(url, { email: MARIA })
        shown.isClosed = true
      }, 30)
    })
    open({ openPopup })
    await connect(a.origin)
    await settle(page.auth.submitGoogleLogin())
    expect(page.state()).toMatchObject({ isLoggedIn: true, loginError: '' })
    expect(popup.isClosed).toBe(true)
  })

  it('registers with an invite key however it is typed', async () => {
    const { openPopup } = popupOf((_, shown) => {
      shown.isClosed = true
    })
    a.settings.registration = 'invite'
    // The deployment is shared with the other tests, so the setting has to be put back even if
    // this one fails.
    onTestFinished(() => void (a.settings.registration = 'open'))
    open({ openPopup })
    await connect(a.origin)
    page.auth.setRegisterInviteKey(' abcd1234')
    await settle(page.auth.submitMicrosoftRegister())
    // `' abcd1234'` has to arrive as `ABCD1234`, trimmed and in capitals. The window closes at
    // once, so the registration itself goes no further.
    expect(a.traffic.to('POST', '/v1/auth/microsoft/url')).toMatchObject([
      { body: { invite_key: 'ABCD1234' } },
    ])
  })

  it('ends when the person closes the window, and asks no more', async () => {
    const { openPopup } = popupOf((_, shown) => {
      shown.isClosed = true
    })
    open({ openPopup })
    await connect(a.origin)
    await settle(page.auth.submitMicrosoftLogin())
    expect(page.state().loginError).toBe('Microsoft authorization was cancelled.')
    const asked = a.traffic.to('POST', '/v1/auth/microsoft/poll').length
    // Ten polling intervals, in which no further question may be sent.
    await page.clock.advance(5000)
    expect(a.traffic.to('POST', '/v1/auth/microsoft/poll')).toHaveLength(asked)
  })

  it('asks nobody when the browser blocks the window', async () => {
    // By default `openPopup` returns null, which is how a blocked window looks to the controller.
    open()
    await connect(a.origin)
    await page.auth.submitGoogleLogin()
    expect(page.state().loginError).toBe(
      'Allow pop-ups for this Deployment to continue with Google sign-in.',
    )
    expect(a.traffic.to('POST', '/v1/integrations/google/url')).toEqual([])
  })
})
