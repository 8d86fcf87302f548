/*
 * Runs the event socket against real local servers while a test clock drives its timers: the
 * silence check, the reconnect and the reading pause. Network traffic still takes real time, so
 * tests advance the clock and then wait for the effect. Servers leave their shutdown in `ends`,
 * which is worked off after each test.
 */
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebSocketServer, type WebSocket } from 'ws'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { waitUntil } from '../testing/waitUntil'
import { createEventSocket, type EventSocket } from './eventSocket'

let clock: TestClock
let socket: EventSocket
const onMessage = vi.fn()
const onLost = vi.fn()
const ends: (() => void)[] = []
beforeEach(() => {
  vi.clearAllMocks()
  for (const level of ['info', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  clock = createTestClock()
})
afterEach(() => {
  // Closed before the servers go down, so that their end is not taken for a lost connection and no
  // reconnect is scheduled.
  socket.close()
  for (const end of ends.splice(0)) end()
})

/** Returns a function that waits until the connection stands. */
function open(port: number) {
  const onOpen = vi.fn()
  const url = () => `ws://127.0.0.1:${port}`
  socket = createEventSocket({ tag: '[test]', clock, url, onOpen, onMessage, onLost })
  socket.open()
  return () => waitUntil(() => onOpen.mock.calls.length > 0)
}

/** Its connections answer pings or, like those over a lost network, nothing at all. */
async function openServer(autoPong: boolean) {
  const server = new WebSocketServer({ port: 0, autoPong })
  ends.push(() => {
    for (const connection of server.clients) connection.terminate()
    server.close()
  })
  const connections: WebSocket[] = []
  server.on('connection', (connection) => connections.push(connection))
  await once(server, 'listening')
  await open((server.address() as AddressInfo).port)()
  // The live array: a later reconnect appears in it, too.
  return connections
}

it('connects anew when nothing answers any more', async () => {
  const connections = await openServer(false)
  // The opening counts as a sign of life, so the first check passes and sends a ping. That stays
  // unanswered, and the second check ends the connection.
  await clock.advance(30_000)
  expect(onLost).not.toHaveBeenCalled()
  await clock.advance(30_000)
  await waitUntil(() => onLost.mock.calls.length > 0)
  // The first reconnect waits 1000 ms plus at most a fifth of jitter.
  await clock.advance(1200)
  await waitUntil(() => connections.length === 2)
})

it('keeps a connection on which nothing happens but that answers', async () => {
  const [connection] = await openServer(true)
  // The automatic pong leaves before this text on the same connection. Once the text has arrived,
  // so has the pong, and the clock may move on.
  connection?.on('ping', () => connection.send('follows the answer'))
  for (const answers of [1, 2, 3]) {
    await clock.advance(30_000)
    await waitUntil(() => onMessage.mock.calls.length === answers)
  }
  expect(onLost).not.toHaveBeenCalled()
})

it('gives up on a deployment that takes the connection and says nothing', async () => {
  // A bare TCP server never completes the WebSocket handshake, so `onOpen` never comes and must
  // not be awaited below.
  const server = createServer((connection) => ends.push(() => connection.destroy()))
  ends.push(() => server.close())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  open((server.address() as AddressInfo).port)
  await once(server, 'connection')
  await clock.advance(30_000)
  await waitUntil(() => onLost.mock.calls.length > 0)
})

it('reads no event that would keep it busy for a minute', async () => {
  const [connection] = await openServer(true)
  connection?.send('{}')
  await waitUntil(() => onMessage.mock.calls.length > 0)
  // About 6 MB, above the limit of 4 MiB: the socket fails instead of passing it on.
  connection?.send(`[${'{},'.repeat(2e6)}{}]`)
  await waitUntil(() => onLost.mock.calls.length > 0)
  expect(onMessage.mock.calls).toEqual([['{}']])
})

it('leaves a flood of events to wait at the deployment, and loses none', async () => {
  const [connection] = await openServer(true)
  const event = JSON.stringify('event'.repeat(200))
  for (let sent = 0; sent < 5000; sent += 1) connection?.send(event)
  await waitUntil(() => onMessage.mock.calls.length >= 500)
  // Real time passes but the test clock stands still, so reading cannot resume. Events already
  // buffered may still arrive after the pause at 500, hence the looser bound of 1000.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(onMessage.mock.calls.length).toBeLessThan(1000)
  while (onMessage.mock.calls.length < 5000) {
    await clock.advance(1000)
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
})
