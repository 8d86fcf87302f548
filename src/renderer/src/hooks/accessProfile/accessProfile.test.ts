/*
 * Runs the access profile controller against a sample deployment, with real sockets and the system
 * clock. The first tests set the deployment up before the controller starts and expect one resting
 * state without any client frame. The last one changes a role while the controller follows, and
 * checks the new read, the event count and the single subscription.
 */
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { systemClock } from '@shared/time/clock'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { createWorkspaceEvents } from '@renderer/services/loomwell/knowledgeEvents'
import { socketsOf } from '@renderer/services/sockets/socket'
import { connectAsPage, signInTo } from '@renderer/session/testing/signIn'
import { createAccessProfileController } from './createAccessProfileController'

/**
 * Both are shared with the hooks: `follow` sets `stop`, and `afterEach` calls it before the
 * deployment closes. A test that does not call `follow` has no controller of its own to stop.
 */
let deployment: SampleDeployment
let stop: () => void
beforeEach(async () => {
  deployment = await createSampleDeployment()
})
afterEach(async () => {
  stop()
  await deployment.close()
})

function follow() {
  const { session } = signInTo(deployment)
  const events = createWorkspaceEvents()
  const platform = { clock: systemClock, openSocket: socketsOf(WebSocket) }
  const connection = { session, events, transport: connectAsPage(session) }
  const controller = createAccessProfileController(connection, platform)
  const seen: unknown[] = []
  // Subscribed before the start, so that no change of state is missed. Entries read like "active
  // 8" or just "loading".
  controller.store.subscribe((state) =>
    seen.push('profile' in state ? `${state.kind} ${state.profile.revision}` : state.kind),
  )
  stop = controller.start()
  return { controller, events, seen }
}
const subscriptions = () => deployment.traffic.frames.filter(({ from }) => from === 'client')

it.each([
  ['dormant', () => (deployment.settings.accessManagement = 'dormant')],
  ['legacy', () => (deployment.settings.accessManagement = 'absent')],
  ['unavailable', () => deployment.faults.add({ answer: { status: 500 } })],
])('is %s, and listens for nothing', async (kind, prepare) => {
  prepare()
  const { controller } = follow()
  await expect.poll(() => controller.store.getState().kind).toBe(kind)
  expect(subscriptions()).toEqual([])
})

it('is read again after every change of access, and counts for nothing meanwhile', async () => {
  const { access, people } = deployment.data
  const { controller, events, seen } = follow()
  const before = access.revision()
  // Two reads of the profile have to go out before access changes; otherwise the first reads could
  // already carry the new revision.
  await expect.poll(() => deployment.traffic.to('GET', '/v1/access/profile')).toHaveLength(2)

  const [maria] = people
  if (!maria) throw new Error('The sample needs people.')
  access.roles.find(({ name }) => name === 'Hiring')?.members.push(maria.id)
  access.changed(maria, 'access.role_membership_set')
  // With a revision of 7 before the change, the last entry has to become "active 8".
  await expect.poll(() => seen.at(-1)).toBe(`active ${before + 1}`)
  expect(seen).toContain('loading')
  expect(controller.store.getState()).toMatchObject({
    profile: { capabilities: expect.arrayContaining(['manage_invitations']) },
  })
  expect(events.accessChanges.getState()).toBe(1)
  // Reading again reuses the subscription instead of adding one.
  expect(subscriptions()).toHaveLength(1)
})
