/*
 * Runs the access profile controller against a sample deployment with real sockets and a clock
 * that the tests move. The follow helper signs in, starts a controller and records the states it
 * passes through, while reads and subscriptions tell what reached the deployment. Tests usually
 * wait for isFollowing before they change anything, since a change during start-up would blur
 * which reading answered it. Faults added to the deployment delay or spoil the next readings of
 * the profile.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { WebSocket } from 'ws'
import { createWorkspaceEvents } from '@renderer/services/loomwell/workspaceEvents'
import { socketsOf } from '@renderer/services/sockets/socket'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createAccessProfileController } from './createAccessProfileController'

const PROFILE = '/v1/access/profile'

/** The deployment's and the program's, which lets a test hold back an answer or a reconnection. */
let clock: TestClock
let deployment: SampleDeployment
beforeEach(async () => {
  clock = createTestClock()
  deployment = await startDeployment({ clock })
})

/**
 * Both arguments can be passed in again, so a test can start a second controller on the same
 * session or the same event counts.
 */
function follow(signedIn = signInTo(deployment), events = createWorkspaceEvents()) {
  const { session } = signedIn
  const platform = { clock, openSocket: socketsOf(WebSocket) }
  const connection = testConnection(session, { events })
  const controller = createAccessProfileController(connection, platform)
  const seen: unknown[] = []
  // Subscribed before start(), yet the first 'loading' is not recorded: the store already holds
  // that very object, so setting it notifies nobody. A 'loading' in seen therefore comes from a
  // later refresh. States with a profile read like 'active 7'.
  controller.store.subscribe((state) =>
    seen.push('profile' in state ? `${state.kind} ${state.profile.revision}` : state.kind),
  )
  const stop = controller.start()
  onTestFinished(stop)
  const changes = events.accessChanges.countFor(session)
  return { ...signedIn, transport: connection.transport, controller, events, seen, changes, stop }
}

const reads = () => deployment.traffic.to('GET', PROFILE)
const subscriptions = () =>
  deployment.traffic.frames.filter(({ from }) => from === 'client').map(({ frame }) => frame)
/** The profile has been read, and once more when the deployment had accepted the subscription. */
const isFollowing = () =>
  expect.poll(() => reads().filter(({ status }) => status === 200).length).toBe(2)

/** Somebody changes who may do what. */
function changeAccess() {
  const { access, people } = deployment.data
  const [maria] = people
  if (!maria) throw new Error('The sample needs people.')
  // The role gains a member in the sample's data first; the call after it announces the change,
  // and the returned revision is what the controller should arrive at.
  access.roles.find(({ name }) => name === 'Hiring')?.members.push(maria.id)
  access.changed(maria, 'access.role_membership_set')
  return access.revision()
}

it.each([
  ['dormant', () => (deployment.settings.accessManagement = 'dormant')],
  ['legacy', () => (deployment.settings.accessManagement = 'absent')],
  ['unavailable', () => deployment.faults.add({ path: PROFILE, answer: { status: 500 } })],
])(
  'is %s, and listens for nothing until a renewed token finds it active',
  async (kind, prepare) => {
    // Has to come before follow(), which sends the first reading straight away.
    prepare()
    const { controller } = follow()
    // Waiting for the kind matters beyond the check itself: tokenRenewed() does nothing while the
    // state is still 'loading'.
    await expect.poll(() => controller.store.getState().kind).toBe(kind)
    expect(subscriptions()).toEqual([])
    deployment.settings.accessManagement = 'active'
    controller.tokenRenewed()
    await expect.poll(subscriptions).toHaveLength(1)
  },
)

it('is read again after every change of access, and counts for nothing meanwhile', async () => {
  const { changes, controller, seen } = follow()
  await isFollowing()
  const revision = changeAccess()
  await expect.poll(() => seen.at(-1)).toBe(`active ${revision}`)
  expect(seen).toContain('loading')
  expect(controller.store.getState()).toMatchObject({
    profile: { capabilities: expect.arrayContaining(['manage_invitations']) },
  })
  expect(changes.getState()).toBe(1)
  // A refresh replaces the reading but keeps the subscription, so one change leads to a new
  // reading and no second subscription.
  expect(subscriptions()).toHaveLength(1)
})

it.each([
  { status: 500 },
  // A gateway, while the deployment starts again.
  { status: 404, body: '404 page not found' },
])('stays what it was when it cannot be read again for a while: %j', async (answer) => {
  // The second reading fails, which verifies the first one.
  deployment.faults.add({ path: PROFILE })
  deployment.faults.add({ path: PROFILE, answer })
  const { controller, seen } = follow()
  await expect.poll(() => reads().at(-1)?.status).toBe(answer.status)
  // A passing failure leaves the state alone once there is data; only a final one would replace
  // it.
  expect(controller.store.getState().kind).toBe('active')
  // Moves the clock by two seconds per attempt until the repeated reading is due and succeeds, so
  // the test need not know the exact delay.
  await vi.waitFor(async () => {
    await clock.advance(2000)
    expect(reads().at(-1)?.status).toBe(200)
  })
  // The set folds repeats of the same state together; a 'loading' or 'unavailable' in between
  // would make it larger.
  expect(new Set(seen)).toEqual(new Set([`active ${deployment.data.access.revision()}`]))
})

/** Holds the next profile back until the clock moves, and lets it promise everything. */
const delayProfile = () =>
  deployment.faults.add({
    path: PROFILE,
    delayMs: 5000,
    answer: { status: 200, body: { phase: 'active', revision: 0, capabilities: ['everything'] } },
  })

it('believes no answer that is older than a change', async () => {
  const { seen, transport } = follow()
  await isFollowing()
  delayProfile()
  changeAccess()
  // The third reading must be under way and held back before the second change comes, or there
  // would be no outdated answer to ignore.
  await expect.poll(reads).toHaveLength(3)
  const revision = changeAccess()
  await expect.poll(() => seen.at(-1)).toBe(`active ${revision}`)
  // Releases the held answer, which claims revision 0. Had the controller still listened to that
  // reading, seen would end in 'active 0'.
  await clock.advance(5000)
  // A null status marks a request that has no answer yet.
  await expect.poll(() => reads().map(({ status }) => status)).not.toContain(null)
  // One more round trip gives the late answer time to do harm before the last check.
  await transport.fetchLoomwellJson('/access/me')
  expect(seen.at(-1)).toBe(`active ${revision}`)
})

it('says nothing of somebody who has left', async () => {
  const { changes, end, seen, transport } = follow()
  await isFollowing()
  delayProfile()
  changeAccess()
  await expect.poll(() => seen.at(-1)).toBe('loading')
  // The session ends while a reading is held back, so neither its answer nor the change that
  // follows may alter the state or the count.
  end()
  await clock.advance(5000)
  changeAccess()
  await expect.poll(() => deployment.sockets.open).toBe(0)
  await expect(transport.fetchLoomwellJson('/access/me')).rejects.toThrow('aborted')
  expect([seen.at(-1), changes.getState()]).toEqual(['loading', 1])
})

it('starts over once when the deployment contradicts itself', async () => {
  const { changes, seen } = follow()
  await isFollowing()
  const revision = deployment.data.access.revision()
  // Both events carry cursor 90 but different revisions, which cannot both be true.
  const contradiction = { channel: 'access', type: 'access.changed', cursor: 90 }
  deployment.sockets.emit({ ...contradiction, payload: { revision: 91 } })
  deployment.sockets.emit({ ...contradiction, payload: { revision: 92 } })
  await expect.poll(() => changes.getState()).toBe(1)
  await clock.advance(0)
  await expect.poll(subscriptions).toHaveLength(2)
  // The first subscription resumes from the known revision; the second names no cursor, because
  // the old position can no longer be relied on.
  expect(subscriptions()).toMatchObject([{ cursors: { access: revision } }, { cursors: {} }])
  await expect.poll(() => seen.at(-1)).toBe(`active ${revision}`)
  expect(changes.getState()).toBe(1)
})

it('has everything verified that changed while another deployment was shown', async () => {
  const first = follow()
  await isFollowing()
  // The change falls into the gap when nobody listens. The second controller shares session and
  // events with the first, so its first reading is compared with the revision noted earlier and
  // counts as a change.
  first.stop()
  changeAccess()
  const again = follow(first, first.events)
  await expect.poll(() => again.changes.getState()).toBe(1)

  // Another session has its own count: a first profile is nothing new to it, so it stays at 0.
  const somebodyElse = follow(signInTo(deployment, 1), first.events)
  await expect.poll(() => somebodyElse.seen.at(-1)).toMatch(/^active/)
  expect(somebodyElse.changes.getState()).toBe(0)
})
