import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestInstances, type TestInstances } from '../testing/instances'
import { waitUntil } from '../testing/waitUntil'

const INES = 'ines@northlight.example'
const UNREAD = '/v1/notifications'

let deployment: SampleDeployment
let client: TestInstances
beforeEach(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  deployment = await startDeployment()
  client = createTestInstances()
})

const subscriptions = () =>
  deployment.traffic.frames.filter(({ from }) => from === 'client').map(({ frame }) => frame)
const acknowledgements = () =>
  deployment.traffic.frames.filter(
    ({ from, frame }) => from === 'deployment' && JSON.stringify(frame).includes('"ack"'),
  ).length
const subscribed = (times: number) => waitUntil(() => acknowledgements() === times)
/** The socket has lost its connection for this many times in a row and waits to try again. */
const waitsForReconnect = (attempt: number) =>
  waitUntil(() =>
    vi.mocked(console.info).mock.calls.some(([line]) => line.includes(`(attempt ${attempt})`)),
  )

it('resumes after the last event when the connection was lost, and misses none', async () => {
  await client.signIn(deployment, INES)
  await subscribed(1)
  expect(subscriptions()[0]).toMatchObject({
    type: 'subscribe',
    access_token: client.sessions.getSessionAccessToken(client.roster.activeId),
    channels: ['knowledge', 'notifications', 'deployment'],
    cursors: { knowledge: 0, notifications: 0, deployment: 0 },
    workflow_protocol: 3,
  })
  const { cursor } = deployment.events.publish('knowledge', 'document.changed', { path: 'a.md' })
  await waitUntil(() => client.frames.length === 1)

  deployment.sockets.refuse(2)
  deployment.sockets.drop(1006)
  deployment.events.publish('knowledge', 'document.changed', { path: 'b.md' })
  deployment.settings.name = 'Northlight Labs'
  for (const [attempt, wait] of [1000, 2000, 4000].entries()) {
    await waitsForReconnect(attempt)
    await client.clock.advance(wait * 1.2)
  }
  await subscribed(2)
  await waitUntil(() => client.frames.length === 2)
  expect(subscriptions()[1]).toMatchObject({ cursors: { knowledge: cursor } })
  expect(client.frames.map(({ payload }) => payload.payload)).toEqual([
    { path: 'a.md' },
    { path: 'b.md' },
  ])
  expect(deployment.sockets.open).toBe(1)
  await waitUntil(() => client.roster.active()?.displayName === 'Northlight Labs')
})

it('asks a slow deployment again, and then listens by the newer protocol that it speaks', async () => {
  const answer = deployment.faults.hold({ path: '/v1/deployment/capabilities' })
  await client.signIn(deployment, INES)
  await waitUntil(() => deployment.sockets.open === 1)
  await client.clock.advance(5000)
  await subscribed(1)
  expect(subscriptions()[0]).not.toHaveProperty('workflow_protocol')
  answer()
  await client.clock.advance(1200)
  await waitsForReconnect(0)
  await client.clock.advance(1200)
  await subscribed(2)
  expect(subscriptions()[1]).toMatchObject({ workflow_protocol: 3 })
})

it('renews a token that the deployment no longer takes, and subscribes with the new one', async () => {
  const id = await client.signIn(deployment, INES)
  await subscribed(1)
  const token = client.sessions.getSessionAccessToken(id)
  deployment.sessions.expireAccessTokens(client.sessions.getSessionUser(id)?.id ?? '')
  deployment.sockets.drop(1006)
  await waitsForReconnect(0)
  await client.clock.advance(1200)
  await waitUntil(() => client.sessions.getSessionAccessToken(id) !== token)
  await waitsForReconnect(1)
  await client.clock.advance(2400)
  await subscribed(2)
})

it('connects anew with a fresh token when the machine has slept', async () => {
  const id = await client.signIn(deployment, INES)
  await subscribed(1)
  const token = client.sessions.getSessionAccessToken(id)
  client.sessions.wakeAllSessions()
  await waitUntil(() => client.sessions.getSessionAccessToken(id) !== token)
  await waitsForReconnect(0)
  await client.clock.advance(1200)
  await subscribed(2)
  expect(subscriptions()[1]).toMatchObject({
    access_token: client.sessions.getSessionAccessToken(id),
  })
})

it('counts unread notifications once after a burst, by the deployment’s own list', async () => {
  const answer = { status: 200, body: { items: [{}, {}, {}] } }
  deployment.faults.add({ path: UNREAD, answer, times: 9 })
  await client.signIn(deployment, INES)
  await subscribed(1)
  await waitUntil(() => client.roster.active()?.unread === 3)
  const before = deployment.traffic.to('GET', UNREAD).length

  for (let each = 0; each < 10; each += 1) deployment.events.publish('notifications', 'created', {})
  await waitUntil(() => client.frames.length === 10)
  await client.clock.advance(249)
  expect(deployment.traffic.to('GET', UNREAD)).toHaveLength(before)
  await client.clock.advance(1)
  await waitUntil(() => deployment.traffic.to('GET', UNREAD).length === before + 1)
})

it('shows windows what the deployment says also while the disk is full', async () => {
  await client.signIn(deployment, INES)
  await subscribed(1)
  client.breakDisk()
  deployment.settings.name = 'Northlight Labs'
  deployment.events.publish('deployment', 'branding.changed', {})
  await waitUntil(() => client.rosters.at(-1)?.instances[0]?.displayName === 'Northlight Labs')
})

it('asks for the name a few times, not once for each of the many changes it missed', async () => {
  for (let change = 0; change < 200; change += 1) {
    deployment.events.publish('deployment', 'branding.changed', {})
  }
  await client.signIn(deployment, INES)
  await waitUntil(() => client.frames.length === 200)
  deployment.settings.name = 'Northlight Labs'
  deployment.events.publish('deployment', 'branding.changed', {})
  await waitUntil(() => client.roster.active()?.displayName === 'Northlight Labs')
  expect(deployment.traffic.to('GET', '/v1/deployment').length).toBeLessThan(20)
})

it('shows a new name at once when the deployment announces it', async () => {
  deployment.settings.logo = '<svg/>'
  await client.signIn(deployment, INES)
  await subscribed(1)
  deployment.settings.name = '  '
  deployment.events.publish('deployment', 'branding.changed', {})
  await waitUntil(() => client.roster.active()?.displayName === 'Loomwell')
  expect(client.roster.active()?.logoUrl).toBe(`${deployment.origin}/branding/logo.svg`)
})
