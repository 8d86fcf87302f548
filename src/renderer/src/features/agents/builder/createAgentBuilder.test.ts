/*
 * Runs the agent builder against a started test deployment with sockets from `ws`, and checks its
 * store after lost events, failed requests, broken connections and the end of a session. `open`
 * signs a person in, starts a builder and waits until its chat is read and idle. The tests then
 * cause trouble through `faults`, `sockets` and `data`, and compare the state with the recorded
 * traffic. The deployment is shared by the tests, so the index of the person decides whose chats a
 * test meets.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { atEnd } from '@shared/testing/atEnd'
import { uniqueId } from '@shared/ids/uniqueId'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { socketsOf } from '@renderer/services/sockets/socket'
import { createAgentBuilder, isReadOnly } from './createAgentBuilder'
import { isWorking } from './timeline'

const deployment = await startDeployment({ pace: 50 })
const { data, faults, sockets, traffic } = deployment
// What is streamed waits for the next frame of a display.
beforeAll(() => {
  // A timer of 1 ms plays the frame. Its handle comes from setTimeout, which is why clearTimeout
  // can cancel it.
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 1))
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
})
afterAll(() => void vi.unstubAllGlobals())
// A fault left over from one test would otherwise hit the next, and counts of requests would
// include earlier ones.
beforeEach(() => {
  faults.clear()
  traffic.clear()
})

const CHATS = '/v1/v2/agent-builder/chats'

async function open(person = 0) {
  const changes = vi.fn()
  const builder = createAgentBuilder({
    connection: testConnection(signInTo(deployment, person).session),
    openSocket: socketsOf(WebSocket),
    onDraftChanged: changes,
  })
  // `start` returns the function that ends reading and streaming, and `atEnd` receives it here.
  atEnd(builder.start())
  const state = builder.store.getState
  const isIdle = () =>
    state().openChat !== null && !state().isOpening && !isWorking(state().timeline)
  await expect.poll(isIdle).toBe(true)
  const requests = () =>
    state().timeline.rows.flatMap((row) => (row.kind === 'request' ? [row.text] : []))
  // A fresh key makes every call a new message; a test of repetition passes its own key instead.
  const send = (text: string, key = uniqueId()) => builder.send(text, key)
  return { ...builder, send, changes, state, isIdle, requests }
}
type Opened = Awaited<ReturnType<typeof open>>

const hasFinished = ({ state }: Opened) =>
  expect
    .poll(() => state().timeline.rows.at(-1))
    .toMatchObject({ kind: 'end', status: 'succeeded' })

it('puts events in order that the socket has lost', async () => {
  const builder = await open()
  data.builder.untold = 3
  expect(await builder.send('The researcher names its sources.')).toBe(true)
  await hasFinished(builder)
  const { rows } = builder.state().timeline
  const [chat] = data.builder.of(signInTo(deployment).person)
  const told = data.builder.events(chat?.chat_id ?? '')
  expect(builder.requests()).toEqual(['The researcher names its sources.'])
  // Rows have unique ids, so an event that came both over the socket and by reading must not have
  // made a second row.
  expect(new Set(rows.map(({ id }) => id)).size).toBe(rows.length)
  expect(rows.filter(({ kind }) => kind === 'changes')).toHaveLength(1)
  expect(told.filter(({ type }) => type === 'draft_diff')).toHaveLength(1)
  expect(builder.changes).toHaveBeenCalled()
})

it('goes on with the open chat when it could not be cleared', async () => {
  const builder = await open()
  const before = builder.state().activeChatId
  // The failed call leaves the open chat in place, because `replaceChat` touches the chats only
  // after the deployment has answered.
  faults.add({ path: /clear$/, answer: { status: 503 } })
  expect(await builder.clear()).toBe(false)
  expect(builder.state()).toMatchObject({ canRetry: true, activeChatId: before })
  await builder.send('Still there?')
  await hasFinished(builder)
  expect(builder.requests()).toContain('Still there?')

  expect(await builder.clear()).toBe(true)
  await expect.poll(builder.isIdle).toBe(true)
  expect(builder.requests()).toEqual([])
  expect(builder.state().activeChatId).not.toBe(before)
  // The cleared chat can still be opened and read. It is archived by now, so `send` gives false
  // before it makes a request.
  builder.selectChat(before ?? '')
  await expect.poll(builder.isIdle).toBe(true)
  expect(builder.requests()).toContain('Still there?')
  expect(isReadOnly(builder.state())).toBe(true)
  expect(await builder.send('Again')).toBe(false)

  // Both calls begin before either is answered. The first enters 'continue' in `running` without
  // waiting, so the second finds it there and returns false, which leaves one request in the
  // traffic.
  const [one, other] = await Promise.all([builder.continueInNewChat(), builder.continueInNewChat()])
  expect([one, other]).toEqual([true, false])
  expect(traffic.requests.filter(({ path }) => path.endsWith('/continue'))).toHaveLength(1)
})

it('sends a message with the same key once, although its answer was lost', async () => {
  const builder = await open(1)
  // The message arrives but its answer does not: `send` gives false, and yet the job runs to its
  // end. Sending again with the key 'one' succeeds without a second request row, while the key
  // 'two' adds one.
  faults.add({ path: /messages$/, cut: 'answer' })
  expect(await builder.send('Only once', 'one')).toBe(false)
  await hasFinished(builder)
  expect(await builder.send('Only once', 'one')).toBe(true)
  expect(builder.requests()).toEqual(['Only once'])
  expect(await builder.send('Only once', 'two')).toBe(true)
  await expect.poll(builder.requests).toEqual(['Only once', 'Only once'])
})

it('makes one chat, and opens it as soon as the deployment is back', async () => {
  faults.add({ method: 'GET', path: CHATS, answer: { status: 503 } })
  // The creation takes effect although its answer is lost, so the builder asks again. That one
  // chat exists afterwards depends on both attempts carrying the same idempotency key.
  faults.add({ method: 'POST', path: CHATS, cut: 'answer' })
  const builder = await open(2)
  expect(builder.state()).toMatchObject({ error: '', chats: [{ status: 'active' }] })
  expect(data.builder.of(signInTo(deployment, 2).person)).toHaveLength(1)
})

it('shows what the deployment says on the socket, and follows the chat after a break', async () => {
  const builder = await open(3)
  sockets.emit({ type: 'error', code: 'busy', message: 'The Builder has a lot to do.' }, {})
  await expect.poll(() => builder.state().error).toBe('The Builder has a lot to do.')
  sockets.drop(1012)
  await builder.send('After the break')
  await hasFinished(builder)

  // While sockets are refused, the message has to appear through reads of the event log, such as
  // the one that `send` starts.
  sockets.refuse(100)
  sockets.drop(1012)
  await builder.send('Without a socket')
  await expect.poll(builder.requests).toContain('Without a socket')
  await hasFinished(builder)
  sockets.refuse(0)
})

it('asks the deployment nothing more once its person has left', async () => {
  const { session, end } = signInTo(deployment, 1)
  const builder = createAgentBuilder({
    connection: testConnection(session),
    openSocket: socketsOf(WebSocket),
    onDraftChanged: () => {},
  })
  // Keeps the list request open, so that the session ends while the builder is still waiting for
  // it.
  const release = faults.hold({ method: 'GET', path: CHATS })
  atEnd(builder.start())
  await expect.poll(() => traffic.to('GET', CHATS)).toHaveLength(1)
  end()
  release()
  await expect.poll(() => traffic.to('GET', CHATS).at(0)?.status).not.toBeNull()
  // Opening a builder for someone else takes several round trips, which gives the first one time
  // to make a request that it should no longer make.
  const other = await open(2)
  expect(other.state().chats).not.toEqual([])
  const token = `Bearer ${session.accessToken()}`
  expect(traffic.requests.filter(({ headers }) => headers.authorization === token)).toHaveLength(1)
  expect(builder.store.getState()).toMatchObject({ error: '', openChat: null })
})
