/*
 * Runs the sign-in screens of a window against sample deployments and a test desktop in place of
 * the main process. Each test gets a new desktop, opens a window on it and acts through page.auth,
 * then compares the window's state with the entries that the desktop holds. The deployments
 * themselves are shared by all tests. desktop.push stands for a roster update, and page.clock
 * moves the time limits, so no test sits through the eight seconds.
 */
import { SAMPLE_PASSWORD, type SampleDeployment } from '@loomwell/sample-deployment'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestDesktop, type TestDesktop } from './testing/desktop'
import { openTestWindow, submit, type TestWindow } from './testing/window'

const MARIA = 'maria@northlight.example'
const INES = 'ines@northlight.example'

let desktop: TestDesktop
let page: TestWindow

const a = await startDeployment()
const b = await startDeployment()
beforeEach(() => {
  desktop = createTestDesktop()
})
afterEach(() => page.close())

const open = () => {
  page = openTestWindow({ bridge: desktop.bridge })
}
const step = () => page.state().authScreenStep
const signedInAt = () => page.state().session?.apiBase
const signIn = (email = MARIA) => {
  page.auth.setLoginEmail(email)
  page.auth.setLoginPassword(SAMPLE_PASSWORD)
  return page.auth.submitLogin(submit)
}
const connect = (address: string) => {
  page.auth.setLoomwellUrlInput(address)
  return page.auth.submitLoomwellUrl(submit)
}
/**
 * The entry gets a session at once. Tests that need a deployment still without one call
 * desktop.addSignedIn directly.
 */
const addSignedIn = async (deployment: SampleDeployment, email = MARIA) => {
  const entry = await desktop.addSignedIn(deployment.origin, email, SAMPLE_PASSWORD)
  await desktop.openSession(entry)
  return entry
}

describe('a first deployment', () => {
  it('is connected to and signed in to, and its workspace opens once', async () => {
    open()
    await page.until((state) => state.authReady)
    expect(step()).toBe('connect')
    await connect(a.origin)
    expect(page.state()).toMatchObject({
      authScreenStep: 'signin',
      configuredBaseUrl: a.origin,
      isLoggedIn: false,
      emailConfigured: true,
    })

    // Collected only from here, after connecting. A single value proves that no checking screen
    // flashed up between the form and the workspace.
    const steps = new Set<string>()
    page.auth.store.subscribe((state) => steps.add(state.authScreenStep))
    await signIn()
    expect(steps).toEqual(new Set(['signin']))
    expect(page.state()).toMatchObject({ isLoggedIn: true, currentUserName: 'Maria Lindqvist' })
    expect(page.sessions).toHaveLength(1)
    expect(desktop.active?.refreshToken).toBeTruthy()
  })

  it('leaves nothing behind when no deployment answers at the address', async () => {
    open()
    a.faults.add({ path: '/v1/health', answer: { status: 502, body: '<h1>Bad gateway</h1>' } })
    await connect(a.origin)
    expect(page.state()).toMatchObject({
      authScreenStep: 'connect',
      configuredBaseUrl: null,
      loomwellUrlError: 'Server returned an error (502). Check the URL and try again.',
    })
    // connect takes the entry back without waiting for it, so the roster empties a little after
    // the error shows.
    await vi.waitUntil(() => desktop.entries.length === 0)
  })

  it('leaves nothing behind when the person goes back', async () => {
    open()
    const answer = a.faults.hold({ path: '/v1/health' })
    const connecting = connect(a.origin)
    // The address is set by shown.select, which runs after the entry was added; going back now has
    // something to undo.
    await page.until((state) => state.configuredBaseUrl === a.origin)
    page.auth.backFromConnecting()
    // The health answer comes after the person has left and must not bring the sign-in form back.
    answer()
    await connecting
    expect(page.state()).toMatchObject({ authScreenStep: 'connect', loomwellUrlError: '' })
    await vi.waitUntil(() => desktop.entries.length === 0)
    expect(page.host.setBusy).toHaveBeenLastCalledWith(false)
  })
})

it('replaces an address that the person corrects', async () => {
  open()
  await connect(a.origin)
  page.auth.editLoomwellUrl()
  expect(page.state()).toMatchObject({ authScreenStep: 'connect', loomwellUrlInput: a.origin })
  await connect(b.origin)
  expect(page.state()).toMatchObject({ authScreenStep: 'signin', configuredBaseUrl: b.origin })
  // The first entry is unused and is taken off in the queue, after connect may already have
  // resolved.
  await vi.waitUntil(() => desktop.entries.length === 1)
  // The roster keeps the address with its path, the window state only the origin.
  expect(desktop.active?.baseUrl).toBe(`${b.origin}/v1`)
})

describe('saved deployments', () => {
  it('show whose session the roster names, and stay as they are when it says nothing new', async () => {
    const first = await addSignedIn(a)
    await addSignedIn(b, INES)
    open()
    await page.until((state) => state.session !== null)
    const { session, currentUser, otherDeployments } = page.state()
    expect(signedInAt()).toBe(`${b.origin}/v1`)
    // Sends the roster again with nothing changed.
    desktop.push()
    expect(page.state()).toMatchObject({ session, currentUser, otherDeployments })
    // toBe asks for the very same object; the comparison above would also accept an equal copy.
    expect(page.state().currentUser).toBe(currentUser)

    await page.roster.switch(first.id)
    expect(signedInAt()).toBe(`${a.origin}/v1`)
    // The session that was left must end, so that its requests do not go on behind the new
    // workspace.
    expect(session?.signal.aborted).toBe(true)
    expect(page.sessions.map((each) => each?.apiBase)).toEqual([`${b.origin}/v1`, `${a.origin}/v1`])

    const { accessToken } = page.state()
    // A new token for the deployment on screen renews the session in place: accessToken() gives
    // the new one, and the list of sessions stays at two.
    await desktop.openSession(first)
    expect(page.state().accessToken).not.toBe(accessToken)
    expect(page.state().session?.accessToken()).toBe(page.state().accessToken)
    expect(page.sessions).toHaveLength(2)
  })

  it('are left only when everything is saved', async () => {
    const first = await addSignedIn(a)
    await addSignedIn(b)
    open()
    await page.until((state) => state.session !== null)
    const release = page.roster.beforeDeploymentSwitch(async () => {
      throw new Error('The document could not be saved.')
    })
    await expect(page.roster.switch(first.id)).rejects.toThrow('could not be saved')
    // Unlike the switch, logout does not reject. It reports the failure to the host and leaves the
    // person signed in.
    await page.auth.logout()
    expect(page.host.setAppError).toHaveBeenLastCalledWith('The document could not be saved.')
    expect(signedInAt()).toBe(`${b.origin}/v1`)
    release()
    await page.roster.switch(first.id)
    expect(signedInAt()).toBe(`${a.origin}/v1`)
  })

  it('say how to sign in as soon as they answer, when they did not at the start', async () => {
    await addSignedIn(a)
    // Both questions about how to sign in fail. The window still becomes ready, with the defaults,
    // in which no email sign-in is configured.
    a.faults.add({ path: /auth.config|public.capability/, answer: { status: 503 }, times: 3 })
    open()
    await page.until((state) => state.authConfigReady)
    expect(page.state().emailConfigured).toBe(false)
    a.faults.clear()
    // An update that changes nothing still selects the deployment again, and select repeats a
    // config read that failed.
    desktop.push()
    await page.until((state) => state.publicCapability.emailConfigured)
  })

  it('fail after eight seconds without a session, and open when one comes after all', async () => {
    // Signed in, but without a session, which is what starts the time limit.
    const entry = await desktop.addSignedIn(a.origin, MARIA, SAMPLE_PASSWORD)
    open()
    await page.until((state) => state.activeInstanceId !== null)
    expect(step()).toBe('checking_session')
    // One millisecond short of the limit, to pin down the edge at 8000.
    await page.clock.advance(7999)
    expect(step()).toBe('checking_session')
    await page.clock.advance(1)
    expect(step()).toBe('connection_failed')
    page.auth.retrySavedSession()
    await page.until((state) => state.session !== null)
    expect(desktop.entries).toEqual([entry])
  })

  it('come back when another one is not added after all', async () => {
    const origin = await desktop.addSignedIn(a.origin, MARIA, SAMPLE_PASSWORD)
    open()
    await page.until((state) => state.activeInstanceId !== null)
    page.auth.backFromConnecting()
    // The clock has not moved, so this is the person's own choice and not the time limit.
    expect(step()).toBe('connection_failed')
    page.auth.addAnotherDeployment()
    expect(page.state()).toMatchObject({ authScreenStep: 'connect', loomwellUrlInput: '' })

    // The first deployment recovers while the address of another is typed and tried.
    await desktop.openSession(origin)
    // An open form outranks a session, even one of the active deployment.
    expect(step()).toBe('connect')
    await connect(b.origin)
    expect(page.state()).toMatchObject({ authScreenStep: 'signin', isAddingDeployment: true })

    page.auth.editLoomwellUrl()
    // b has been added by now, so cancelling takes its unused entry off and switches back to a,
    // whose session has been there since the form was open.
    page.auth.cancelAddDeployment()
    await page.until((state) => state.session !== null)
    expect(signedInAt()).toBe(`${a.origin}/v1`)
    expect(desktop.entries).toEqual([origin])
  })
})

describe('a deployment that a person was signed out of', () => {
  let used: Awaited<ReturnType<typeof addSignedIn>>
  beforeEach(async () => {
    await addSignedIn(b, INES)
    // Added last, so a is the active deployment when the window opens, and b is the one to go back
    // to.
    used = await addSignedIn(a)
    open()
    await page.until((state) => state.session !== null)
    await page.auth.logout()
    expect(page.state()).toMatchObject({ authScreenStep: 'signin', canCancelAddDeployment: true })
  })

  it('stays on the list when the person goes back to another one', async () => {
    page.auth.cancelAddDeployment()
    await page.until((state) => state.session !== null)
    expect(signedInAt()).toBe(`${b.origin}/v1`)
    // Somebody has signed in to this entry, so leaving it must not take it off: it may keep
    // drafts.
    expect(desktop.entries).toContain(used)
  })

  it('opens again by its address, and another address does not replace it', async () => {
    page.auth.editLoomwellUrl()
    await connect(b.origin)
    await page.until((state) => state.session !== null)
    expect(signedInAt()).toBe(`${b.origin}/v1`)
    // b was on the list already. Its address opens the existing entry instead of adding a third.
    expect(desktop.entries).toHaveLength(2)
    expect(desktop.entries).toContain(used)
  })
})

describe('signing out', () => {
  it('ends the sign-in that the person saw, also when a switch is under way', async () => {
    const first = await addSignedIn(a)
    const second = await addSignedIn(b, INES)
    open()
    await page.until((state) => state.session !== null)
    // Holds the logout in its saving step until the test lets it go.
    let finishSaving = () => {}
    page.roster.beforeDeploymentSwitch(
      () =>
        new Promise((resolve) => {
          finishSaving = resolve
        }),
    )
    const loggingOut = page.auth.logout()
    // Goes straight to the bridge, past the hook that is still waiting, so the active deployment
    // changes in the middle of the logout.
    await desktop.bridge.instances.switch(first.id)
    finishSaving()
    await loggingOut
    // The sign-in at b, which was on screen when the logout began, is ended; the one at a, active
    // by now, keeps its token.
    expect([first.refreshToken, second.refreshToken]).toEqual([expect.any(String), undefined])
    expect(signedInAt()).toBe(`${a.origin}/v1`)
  })

  it('holds against a roster that does not know of it yet', async () => {
    await addSignedIn(a)
    open()
    await page.until((state) => state.session !== null)
    const loggingOut = page.auth.logout()
    // This roster may still name the old token. Without endedToken the workspace would open again.
    desktop.push()
    await loggingOut
    expect(page.state()).toMatchObject({ authScreenStep: 'signin', session: null })
    expect(page.state().configuredBaseUrl).toBe(a.origin)
    // The new token differs from the ended one, so rebind forgets endedToken and the next person
    // gets in.
    await signIn(INES)
    expect(page.state().currentUserName).toBe('Ines Carvalho')
  })
})

it('waits for a browser no longer than the person wants', async () => {
  open()
  await connect(a.origin)
  const signingIn = page.auth.submitGoogleLogin()
  await page.until((state) => state.isBrowserAwaited)
  page.auth.cancelBrowserSignIn()
  // Cancelling resolves the attempt with a message in loginError; it does not reject.
  await signingIn
  expect(page.state()).toMatchObject({
    isBrowserAwaited: false,
    loginError: 'Google authorization was cancelled.',
  })
  await signIn()
  expect(page.state().isLoggedIn).toBe(true)
})

it('takes a sign-in that is finished in the tab of an earlier, cancelled one', async () => {
  open()
  await connect(a.origin)
  const first = page.auth.submitGoogleLogin()
  await page.until((state) => state.isBrowserAwaited)
  page.auth.cancelBrowserSignIn()
  await first
  const second = page.auth.submitGoogleLogin()
  await page.until((state) => state.isBrowserAwaited)
  // 0 picks the tab of the cancelled attempt, while the window is waiting for the second one.
  await desktop.finishInBrowser(0, INES, SAMPLE_PASSWORD)
  await second
  expect(page.state()).toMatchObject({ isLoggedIn: true, currentUserName: 'Ines Carvalho' })
})

it('tells people when their sign-in cannot be saved', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  // Storing the token fails although the main process has the sign-in, so the person gets in and
  // is told once that it will not last.
  desktop.hasKeychain = false
  open()
  await connect(a.origin)
  await signIn()
  expect(page.state().isLoggedIn).toBe(true)
  expect(page.notices).toHaveLength(1)
})

it('tells every listener of every knowledge event of the deployment on screen', async () => {
  const entry = await addSignedIn(a)
  open()
  await page.until((state) => state.session !== null)
  const heard: number[] = []
  page.events.onKnowledgeEvent((event) => heard.push(event.event_id))
  // NaN marks a gap among the event numbers, so that one list shows the order of both; toEqual
  // counts NaN as equal to itself.
  page.events.onKnowledgeGap(() => heard.push(NaN))
  const frame = (instanceId: string, cursor: number) => ({
    instanceId,
    channel: 'knowledge',
    payload: { cursor, payload: { path: 'a.md' } },
  })
  desktop.sendFrame(frame(entry.id, 1))
  // Comes from a deployment that is not on screen, so onEventFrame drops it and 2 is missing
  // below.
  desktop.sendFrame(frame('another', 2))
  desktop.sendFrame(frame(entry.id, 3))
  const gap = { type: 'sync_required', channel: 'knowledge' }
  // Carries no event but a request to sync, and so reaches the gap listeners only.
  desktop.sendFrame({ ...frame(entry.id, 0), payload: gap })
  expect(heard).toEqual([1, 3, NaN])
})
