/*
 * Runs sessions against a sample deployment while the test moves the client's clock by hand.
 * Failures come from faults on the refresh path or from switches on the keychain, and results are
 * read from the recorded requests, the saved token and the rosters sent to windows. Most cases
 * turn on one rule: an exchange uses up the refresh token, so its replacement must be neither lost
 * nor overtaken.
 */
import { format } from 'node:util'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { waitUntil } from '../testing/waitUntil'
import { createTestInstances, type TestInstances } from '../testing/instances'

const MARIA = 'maria@northlight.example'
const REFRESH = '/v1/auth/refresh'

let deployment: SampleDeployment
let client: TestInstances
beforeEach(async () => {
  // Silenced calls are still recorded: one test reads the warnings, and startAgain waits for an
  // error.
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  deployment = await startDeployment()
  client = createTestInstances()
})

const refreshes = () => deployment.traffic.to('POST', REFRESH)
/** Lets time pass and waits for the refresh that it brings. */
async function nextRefresh(ms: number) {
  const before = refreshes().length
  await client.clock.advance(ms)
  // A new request alone is not enough: it must also have its status, so that the deployment has
  // answered.
  await waitUntil(() => refreshes().length > before && refreshes().at(-1)?.status)
}

it('renews a session before its token runs out and keeps each new refresh token', async () => {
  const id = await client.signIn(deployment, MARIA)
  expect(client.rosters.at(-1)).toMatchObject({
    activeId: id,
    activeAccessToken: client.sessions.getSessionAccessToken(id),
    activeIdentity: { email: MARIA, role: 'member' },
  })
  const [token, saved] = [client.sessions.getSessionAccessToken(id), client.savedToken(id)]
  // The sign-in itself made the one refresh counted below. The next is due after 2,879,000 + 1,000
  // ms, which is 48 minutes.
  await client.clock.advance(2_879_000)
  expect(refreshes()).toHaveLength(1)
  await nextRefresh(1000)
  // The deployment's answer is recorded on its side, so the client may still have to take it in.
  await waitUntil(() => client.sessions.getSessionAccessToken(id) !== token)
  expect(refreshes().at(-1)?.body).toEqual({ refresh_token: saved })
  expect(client.savedToken(id)).not.toBe(saved)
})

it('signs a deployment out only when it refused twice, and leaves the others alone', async () => {
  const other = await startDeployment()
  const kept = await client.signIn(other, MARIA)
  const lost = await client.signIn(deployment, MARIA)
  deployment.sessions.revokeUser(client.sessions.getSessionUser(lost)?.id ?? '')

  await client.sessions.retrySessionNow(lost)
  expect(client.clock.pending()).toContain(3000)
  // A cut connection is no refusal. It neither signs the person out nor resets the count of
  // refusals, which only a successful refresh does, so the next refusal is the second.
  deployment.faults.add({ path: REFRESH, cut: 'request' })
  await client.sessions.retrySessionNow(lost)
  expect(client.roster.find(lost)?.encryptedCredentials).toBeTruthy()
  await client.sessions.retrySessionNow(lost)

  expect(client.rosters.at(-1)).toMatchObject({ activeId: lost, activeAccessToken: null })
  expect(client.revoked).toContain(lost)
  expect([client.savedToken(kept), client.savedToken(lost)]).toEqual([expect.any(String), null])
  expect(client.sessions.getSessionAccessToken(kept)).toBeTruthy()
})

it('waits for a slow deployment, whose answer may hold the only refresh token that works', async () => {
  const slow = await startDeployment({ clock: client.clock })
  const id = await client.signIn(slow, MARIA)
  const token = client.sessions.getSessionAccessToken(id)
  slow.faults.add({ path: REFRESH, delayMs: 20_000 })
  const retried = client.sessions.retrySessionNow(id)
  // The deployment shares the client's clock. Its delay must be scheduled before time moves, or
  // the advance would pass it by; 20 s stays below the 30 s that an exchange may take.
  await waitUntil(() => client.clock.pending().includes(20_000))
  await client.clock.advance(20_000)
  await retried
  expect(client.sessions.getSessionAccessToken(id)).not.toBe(token)
})

it('writes no refresh token to the log when the deployment repeats what it refused', async () => {
  const id = await client.signIn(deployment, MARIA)
  const input = client.savedToken(id)
  const body = { detail: [{ loc: ['body', 'refresh_token'], msg: `Too long: ${input}`, input }] }
  deployment.faults.add({ path: REFRESH, answer: { status: 422, body } })
  await client.sessions.retrySessionNow(id)
  // Formats the arguments as the console would, so a token inside a property of a logged error
  // would show up as well.
  const log = vi
    .mocked(console.warn)
    .mock.calls.map((line) => format(...line))
    .join()
  // Proves that the failure was logged, since the next check would also pass on an empty log.
  expect(log).toContain('validation_failed (422)')
  expect(log).not.toContain(input)
})

/** As at the next start of the program. */
async function startAgain(id: string) {
  await client.sessions.stopAllSessions(5000)
  client.sessions.startAllSessions()
  // A failed keychain read is logged as an error, so this suits only tests in which the keychain
  // fails.
  await waitUntil(() => vi.mocked(console.error).mock.calls.length > 0)
  // A function, because the roster may change after the restart; each call looks in the latest one
  // sent.
  return () => client.rosters.at(-1)?.instances.find((instance) => instance.id === id)
}

it('asks for the password when the keychain has lost the key of a sign-in', async () => {
  const id = await client.signIn(deployment, MARIA)
  client.keychain.hasLostKey = true
  const shown = await startAgain(id)
  // The sign-out starts after the error is logged, so it needs a wait of its own.
  await waitUntil(() => shown()?.signedIn === false)
  expect(client.savedToken(id)).toBeNull()
})

it('keeps a sign-in while the keychain is locked, and goes on with it later', async () => {
  const id = await client.signIn(deployment, MARIA)
  client.keychain.isLocked = true
  await startAgain(id)
  expect(client.savedToken(id)).toBeTruthy()
  // No wait is needed: the locked state is sent to windows before the error that startAgain waits
  // for.
  expect(client.rosters.at(-1)?.isKeychainLocked).toBe(true)
  client.keychain.isLocked = false
  await client.clock.advance(6000)
  await waitUntil(() => client.sessions.getSessionAccessToken(id))
  expect(client.rosters.at(-1)?.isKeychainLocked).toBe(false)
})

it('asks the deployment once, however often a retry is wanted', async () => {
  const id = await client.signIn(deployment, MARIA)
  await Promise.all(Array.from({ length: 5 }, () => client.sessions.retrySessionNow(id)))
  // One refresh from the sign-in and one that all five calls share, because a call joins the
  // refresh under way.
  expect(refreshes()).toHaveLength(2)
})

it('keeps a sign-in that the keychain refuses for as long as the program runs', async () => {
  client.keychain.works = false
  await expect(client.signIn(deployment, MARIA)).rejects.toThrow('The keychain is locked')
  // The failed sign-in returned no id, but its entry is in the roster and active.
  const { activeId } = client.roster
  await waitUntil(() => client.sessions.getSessionAccessToken(activeId))
  expect(client.rosters.at(-1)?.instances[0]?.signedIn).toBe(true)
  expect(client.savedToken(activeId ?? '')).toBeNull()
})

it('never brings a person back who was replaced by one whose sign-in could not be saved', async () => {
  const id = await client.signIn(deployment, 'ines@northlight.example')
  const maria = deployment.data.people.find(({ email }) => email === MARIA)
  const { refresh_token } = deployment.sessions.signIn(maria?.id ?? '')
  client.keychain.works = false
  await expect(client.rosterActions.storeRefreshToken(refresh_token)).rejects.toThrow()
  // The old token is forgotten before the new one is kept, so the failed save leaves nothing of
  // the first person on disk.
  expect(client.savedToken(id)).toBeNull()
  await waitUntil(() => client.sessions.getSessionUser(id)?.email === MARIA)
})

it('goes on with a new refresh token that the keychain did not take, and saves it later', async () => {
  const id = await client.signIn(deployment, MARIA)
  client.keychain.works = false
  await client.sessions.retrySessionNow(id)
  await client.sessions.retrySessionNow(id)
  // The sign-in and two retries. The second retry can succeed only with the token that the first
  // one received, which was held in memory when saving failed.
  expect(refreshes().map(({ status }) => status)).toEqual([200, 200, 200])
  client.keychain.works = true
  await client.clock.advance(5000)
  await client.sessions.retrySessionNow(id)
  expect(refreshes().at(-1)).toMatchObject({ status: 200 })
  expect(client.savedToken(id)).toBeTruthy()
})

it('waits at the end for a refresh under way, since its token is the only one that still works', async () => {
  const id = await client.signIn(deployment, MARIA)
  const used = client.savedToken(id)
  // Deliberately not awaited, so that stopping meets a refresh under way. A replaced token is
  // dropped once the session is aborted, so the refresh has to end first.
  void client.sessions.retrySessionNow(id)
  await client.sessions.stopAllSessions(5000)
  expect(client.savedToken(id)).not.toBe(used)
  expect(client.sessions.getSessionAccessToken(id)).toBeNull()
})

it('keeps a changed profile only for the same user and token', async () => {
  const id = await client.signIn(deployment, MARIA)
  const token = client.sessions.getSessionAccessToken(id) ?? ''
  const user = { ...client.sessions.getSessionUser(id), full_name: 'Maria L.' }
  // The accepted change comes last, so neither refusal can be due to it.
  const answers = [
    client.sessions.updateSessionUser(id, 'an older token', user),
    client.sessions.updateSessionUser(id, token, { ...user, id: 'someone else' }),
    client.sessions.updateSessionUser(id, token, user),
  ]
  expect(answers).toEqual([false, false, true])
  expect(client.rosters.at(-1)?.activeIdentity?.full_name).toBe('Maria L.')
})
