/*
 * Exercises the event socket against a fresh deployment for each test: events go straight into its
 * hub, then a socket subscribes with a token of the first person in the data. The tests compare
 * the frames in order of arrival, or the close code and the traffic log.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../index.ts'
import { openSocket } from '../testing/caller.ts'

let deployment: SampleDeployment
let subscribe: (cursors: Record<string, number>) => Record<string, unknown>
beforeEach(async () => {
  deployment = await createSampleDeployment()
  const [maria] = deployment.data.people
  const { access_token } = deployment.sessions.signIn(maria?.id ?? '')
  subscribe = (cursors) => ({
    type: 'subscribe',
    request_id: 'r1',
    access_token,
    channels: Object.keys(cursors),
    cursors,
  })
})
afterEach(() => deployment.close())

const changed = (path: string) => ({ path, action: 'changed' })

test('a socket that comes back hears what it missed, then what happens', async () => {
  const { events } = deployment
  // The log may already hold events, so cursors are relative: a.md gets base + 1, b.md base + 2,
  // the private file base + 3.
  const base = events.head('knowledge')
  events.publish('knowledge', 'knowledge.file_changed', changed('workspace/a.md'))
  events.publish('knowledge', 'knowledge.file_changed', changed('workspace/b.md'))
  events.publish('knowledge', 'knowledge.file_changed', changed('~/private.md'), { to: ['other'] })

  const socket = await openSocket(deployment)
  socket.send(subscribe({ knowledge: base + 1 }))
  // Once the acknowledgement and b.md are here, c.md can only come live, not from the log.
  await socket.received(2)
  events.publish('knowledge', 'knowledge.file_changed', changed('workspace/c.md'))

  // The private file counts in the acknowledged cursor but is not delivered, hence the jump from
  // base + 2 to base + 4.
  expect(await socket.received(3)).toMatchObject([
    { type: 'ack', request_id: 'r1', cursors: { knowledge: base + 3 } },
    { channel: 'knowledge', cursor: base + 2, payload: { path: 'workspace/b.md' } },
    { channel: 'knowledge', cursor: base + 4, payload: { path: 'workspace/c.md' } },
  ])
})

test('a cursor that the log no longer reaches asks for a resynchronisation', async () => {
  const { events } = deployment
  events.publish('knowledge', 'knowledge.file_changed', changed('workspace/a.md'))
  events.publish('knowledge', 'knowledge.file_changed', changed('workspace/b.md'))
  events.forget('knowledge')
  const socket = await openSocket(deployment)
  // At least two events are forgotten, so 1 lies below the mark; 0 would not ask for this.
  socket.send(subscribe({ knowledge: 1 }))
  expect((await socket.received(2)).at(-1)).toEqual({ type: 'sync_required', channel: 'knowledge' })
})

test('an access token that has run out is refused, and its owner is known', async () => {
  const [maria] = deployment.data.people
  deployment.sessions.expireAccessTokens(maria?.id ?? '')
  const socket = await openSocket(deployment)
  socket.send(subscribe({ knowledge: 0 }))
  expect(await socket.closed).toBe(4401)
  // An expired token still yields its user id, so the log has an owner.
  expect(deployment.traffic.frames).toMatchObject([
    { from: 'client', owner: 'maria@northlight.example' },
    { from: 'deployment', frame: { type: 'error', code: 'unauthorized' } },
  ])
})
