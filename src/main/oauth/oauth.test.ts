/*
 * Drives sign-ins and account connects through the running program against a sample deployment,
 * both where the program polls for the outcome and where the browser comes back to a port of this
 * machine. Folder, deployment, program and window are made anew before each test and shared
 * through the variables below. A test typically invokes a command without awaiting it, reads the
 * address that was opened, decides there as the user, and only then awaits the answer. The program
 * waits on a test clock, so polled answers need untilAnswered to move it.
 */
import { request } from 'node:https'
import type { TestWindow } from '@loomwell/desktop-host/testing'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { LW_ERROR_MARKER } from '@shared/bridge'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { waitUntil } from '../testing/waitUntil'
import { createDataFolder, startTestProgram, type TestProgram } from '../testing/program'
import { createBrowserFlows } from './index'

const MARIA = 'maria@northlight.example'
const ADMINISTRATOR = 'admin@northlight.example'

let folder: string
let deployment: SampleDeployment
let program: TestProgram
let window: TestWindow
beforeEach(async () => {
  for (const level of ['info', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  folder = createDataFolder()
  deployment = await startDeployment()
  program = await startTestProgram(folder)
  window = program.window()
})

/** The address that the user's browser was sent to. */
const openedPage = () =>
  waitUntil(() => program.host.log.of('links.open').at(-1)?.[0] as string | undefined)
/**
 * Undefined until a POST to the path has arrived, so waitUntil can poll it.
 */
const lastBody = (path: string) => deployment.traffic.to('POST', path).at(-1)?.body

/** Lets the program look again each time that it waits for the user, until it has its answer. */
async function untilAnswered<T>(answer: Promise<T>): Promise<T> {
  let isAnswered = false
  // The promise made by finally rejects along with the answer, so it needs a catch of its own; the
  // caller still gets the failure from the answer returned below.
  void answer.finally(() => (isAnswered = true)).catch(() => undefined)
  await waitUntil(async () => {
    // The pause between two polls is at most 500 ms, so a wait that short is taken for one. Longer
    // waits alone don't move the clock, which keeps time limits from running out by accident.
    const isPausing = program.clock.pending().some((wait) => wait <= 500)
    if (isPausing) await program.clock.advance(500)
    return isAnswered
  })
  return answer
}

/** Chooses an account, or none, on the page of the provider and follows where it leads. */
async function decideInBrowser(url: string, email: string): Promise<Response> {
  // Uses request instead of fetch because it accepts the certificate of the sample provider and
  // does not follow the redirect, whose target is wanted here.
  const target = await new Promise<string | undefined>((resolve, reject) => {
    const headers = { 'content-type': 'application/x-www-form-urlencoded' }
    request(url, { method: 'POST', headers, rejectUnauthorized: false }, (response) => {
      // Nobody reads the body, but it has to be drained for the response to end.
      response.resume()
      resolve(response.headers.location)
    })
      .on('error', reject)
      .end(`email=${encodeURIComponent(email)}`)
  })
  return fetch(target ?? '')
}

describe('signing in with the browser', () => {
  // Runs after the outer beforeEach, which has to set window and deployment first.
  beforeEach(() => window.request('instances:add', { baseUrl: deployment.origin }))

  // Both commands are given ' key ' below: the google start body carries it as it is, the
  // microsoft one without the spaces.
  it.each([
    ['google', '/v1/integrations/google/url', { intent: 'login', invite_key: ' key ' }],
    ['microsoft', '/v1/auth/microsoft/url', { invite_key: 'key' }],
  ])(
    'waits for the user at %s, also while the deployment is away, and brings the window back',
    async (provider, path, sent) => {
      const answer = program.invoke(`loomwell_auth_${provider}_desktop_login`, {
        inviteKey: ' key ',
      })
      const page = await openedPage()
      expect(lastBody(path)).toMatchObject(sent)
      // A poll answered with 404 means "not yet". The flow then pauses on the test clock, so the
      // faults added next meet the polls that follow.
      await waitUntil(() => deployment.traffic.requests.some(({ status }) => status === 404))
      expect(window.isFocused).toBe(false)
      // A cut request, a web page in place of JSON and a 404 that is plain text must all count as
      // pending in acceptPending; if one were rethrown, the sign-in would end before the user has
      // decided.
      deployment.faults.add({ path: /poll$/, cut: 'request' })
      for (const answer of [
        { status: 200, body: '<!doctype html>' },
        { status: 404, body: '404 page not found' },
      ]) {
        deployment.faults.add({ path: /poll$/, answer })
      }
      deployment.providers.decide(page, { email: MARIA })
      expect(await untilAnswered(answer)).toMatchObject({ user: { email: MARIA } })
      expect(window.isFocused).toBe(true)
    },
  )

  it('keeps a sign-in from the deployment that came into use meanwhile', async () => {
    const answer = program.invoke('loomwell_auth_google_desktop_login')
    deployment.providers.decide(await openedPage(), { email: MARIA })
    // Adds a second deployment while the first one still owes its answer, so the tokens arrive
    // when another is in use.
    await window.request('instances:add', { baseUrl: 'other.example' })
    const { tokens } = (await untilAnswered(answer)) as { tokens: { refresh_token: string } }
    await expect(
      program.invoke('loomwell_auth_store_refresh_token', { refreshToken: tokens.refresh_token }),
    ).rejects.toThrow('This sign-in belongs to another Deployment.')
    // Both deployments stay signed out: the refused token was stored for neither.
    expect((await program.roster()).instances.map(({ signedIn }) => signedIn)).toEqual([
      false,
      false,
    ])
  })

  it('gives up after five minutes', async () => {
    let elapsed = 0
    // Builds the flows directly, to give them a monotonic time that the test sets by hand. Their
    // pauses still run on the program's clock, which untilAnswered advances.
    const flows = createBrowserFlows({
      links: program.host.links,
      clock: { ...program.clock, monotonic: () => elapsed },
      startedClaims: { add: () => undefined },
      getActivePerson: () => null,
    })
    const baseUrl = `${deployment.origin}/v1`
    const answer = flows.microsoftSignInDesktopConnect({ baseUrl, win: window })
    await openedPage()
    // The deadline was taken just after the page opened, as 0 + 300_000, and the loop ends once
    // the time is no longer below it. Set any earlier, this would move the deadline to 600_000 and
    // the polling would go on.
    elapsed = 300_000
    await expect(untilAnswered(answer)).rejects.toThrow(
      'Microsoft sign-in timed out. Please try again.',
    )
  })

  it('ends at once with any other answer than "not yet"', async () => {
    const answer = program.invoke('loomwell_auth_google_desktop_login')
    // A refusal has status 403, which is neither 404 nor 502 and above, so acceptPending rethrows
    // it and no further poll follows.
    deployment.providers.decide(await openedPage(), 'denied')
    expect(await untilAnswered(answer)).toEqual({
      [LW_ERROR_MARKER]: expect.stringMatching(/"status":403,"message":"Access was denied"/),
    })
  })
})

describe('connecting accounts', () => {
  it('needs a signed-in user', async () => {
    await window.request('instances:add', { baseUrl: deployment.origin })
    // Drops what adding the deployment may have sent, so that the empty list below speaks for the
    // connect alone.
    deployment.traffic.clear()
    expect(
      await program.invoke('loomwell_google_integration_desktop_connect', { accessToken: ' ' }),
    ).toEqual({
      [LW_ERROR_MARKER]:
        '{"code":"unauthorized","status":401,"message":"Bearer authentication is required."}',
    })
    expect(deployment.traffic.requests).toEqual([])
  })

  it.each(['google', 'microsoft'])('answers with the state of the %s account', async (provider) => {
    await program.signIn(deployment, 'ines@northlight.example')
    const { activeAccessToken: accessToken } = await program.roster()
    const command = `loomwell_${provider}_integration_desktop_connect`
    const answer = program.invoke(command, { accessToken })
    const page = await openedPage()
    const claimPath = `/v1/integrations/${provider}/claim`
    // The claim is known to the test only from the body of a poll. By then it has been noted as
    // started here, since that happens before the page opens.
    const { claim_id: claimId } = (await waitUntil(() => lastBody(claimPath))) as {
      claim_id: string
    }
    window.note('app:renderer-ready')
    // The stranger's link goes first: had it been followed, its message would stand beside the one
    // for the claim that was started here.
    for (const id of ['of-a-stranger', claimId]) {
      program.host.events.openLink(`loomwell://integrations/${provider}/claim?claim_id=${id}`)
    }
    await waitUntil(() => window.sent.some(([channel]) => channel === 'integrations:claim'))
    expect(window.sent.filter(([channel]) => channel === 'integrations:claim')).toEqual([
      ['integrations:claim', expect.objectContaining({ provider, claimId })],
    ])
    // The connected account may have another address than the person signed in, and the answer
    // names that of the account.
    deployment.providers.decide(page, { email: 'ines@elsewhere.example' })
    expect(await untilAnswered(answer)).toMatchObject({
      provider,
      connected: true,
      email: 'ines@elsewhere.example',
    })
  })
})

describe('an authorization that comes back to this machine', () => {
  // Returns while the command still waits for the browser. The listener knows the expected state
  // before the page opens, so the callback can be used right away.
  async function authorizeToolServer() {
    await program.signIn(deployment, MARIA)
    const { activeAccessToken: accessToken } = await program.roster()
    const { people, toolServers } = deployment.data
    const maria = people.find(({ email }) => email === MARIA)
    if (!maria) throw new Error('Maria has left.')
    const { id: connectionId } = toolServers.add({ name: 'Lamp parts', auth_required: true }, maria)
    const answer = program.invoke('loomwell_mcp_desktop_connect', { accessToken, connectionId })
    const page = await openedPage()
    const sent = lastBody(`/v1/integrations/mcp/${connectionId}/auth-url`)
    const state = new URL(page).searchParams.get('state')
    return { answer, page, state, callback: (sent as { redirect_uri: string }).redirect_uri }
  }

  it('is exchanged for a tool server, whatever else calls on the way', async () => {
    const { answer, page, callback } = await authorizeToolServer()
    const { origin } = new URL(callback)
    expect((await fetch(`${origin}/favicon.ico`)).status).toBe(404)
    // No URL can be made of "//", so parseTarget gives null and the request gets a 404 instead of
    // breaking the listener.
    expect((await fetch(`${origin}//`)).status).toBe(404)
    // A wrong state or none at all must leave the wait untouched; otherwise the last of these
    // would end the connect as denied.
    for (const foreign of ['?code=a&state=b', '?code=a', '?error=access_denied']) {
      expect((await fetch(callback + foreign)).status).toBe(404)
    }
    const shown = await decideInBrowser(page, MARIA)
    expect(await shown.text()).toContain('You can close this window.')
    expect(await answer).toMatchObject({ label: 'Lamp parts', auth_required: false })
    expect(window.isFocused).toBe(true)
    // The listener is closed once the flow ends, so the port refuses a late return.
    await expect(fetch(callback)).rejects.toThrow()
  })

  it('is exchanged with a sign-in that was renewed meanwhile, and by a slow service', async () => {
    const { answer, page } = await authorizeToolServer()
    const before = await program.roster()
    // The token handed over at the start is void from here on; the exchange succeeds only with the
    // one that the retry brings.
    deployment.sessions.expireAccessTokens(before.activeIdentity?.id ?? '')
    await window.request('instances:retrySession', before.activeId)
    const release = deployment.faults.hold({ path: /exchange$/ })
    // Comes back although the exchange is held, because the listener answers the browser before it
    // passes the code on.
    await decideInBrowser(page, MARIA)
    // Moves the clock only once a wait of 30_000 is pending. After 20_000 of it the exchange is
    // let go, with 10_000 to spare.
    await waitUntil(() => program.clock.pending().some((wait) => wait === 30_000))
    await program.clock.advance(20_000)
    release()
    expect(await answer).toMatchObject({ label: 'Lamp parts', auth_required: false })
  })

  it('is exchanged for an application of the workspace', async () => {
    await program.signIn(deployment, ADMINISTRATOR)
    const { activeAccessToken: accessToken } = await program.roster()
    const args = { accessToken, appKey: 'stock-list' }
    const answer = program.invoke('loomwell_workspace_app_oauth_desktop_connect', args)
    await decideInBrowser(await openedPage(), ADMINISTRATOR)
    expect(await answer).toMatchObject({ app_key: 'stock-list', auth_required: false })
  })

  // An error wins even when a code comes with it, and an empty code counts as missing.
  it.each([
    ['error=access_denied&code=a', 'MCP authorization failed: access_denied'],
    ['code=', 'MCP authorization did not return the expected callback parameters.'],
  ])('fails when the browser comes back with %s', async (query, message) => {
    const { answer, callback, state } = await authorizeToolServer()
    // The state is the right one, so the browser gets its page with 200 even though the connect
    // fails.
    expect((await fetch(`${callback}?${query}&state=${state}`)).status).toBe(200)
    expect(await answer).toEqual({ [LW_ERROR_MARKER]: expect.stringContaining(message) })
  })

  it('is given up after five minutes', async () => {
    const { answer, callback } = await authorizeToolServer()
    // A single timer covers the whole wait for the browser, so one step of the clock is enough.
    await program.clock.advance(300_000)
    expect(await answer).toEqual({
      [LW_ERROR_MARKER]: expect.stringContaining('MCP sign-in timed out. Please try again.'),
    })
    await expect(fetch(callback)).rejects.toThrow()
  })
})
