/*
 * Drives the reconnecting socket against a real socket server, while its waits run on a test
 * clock. A typical test accepts a connection, ends it in some way, waits until the next attempt is
 * scheduled and then advances the clock by just that wait. The order matters: a close arrives in
 * real time, and a clock moved too early would find no timer to run.
 */
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openReconnectingLoomwellSocket, type ReconnectingSocketConfig } from './reconnectingSocket'
import { startSocketServer, type SocketServer } from './testing/socketServer'
import { testSession } from '@shared/testing/testSession'
import { chatStreamBackoffMs, eventsBackoffMs } from './waits'

/** A connection is given up later than any wait ends. A countdown has a timer for its seconds, too. */
const SILENCE_MS = 30_000
/**
 * Polls until the close has been noticed and hands back the wait itself. The limit leaves out the
 * 30 s timer of a connection that is still silent.
 */
const nextWaitOf = (clock: TestClock) =>
  vi.waitUntil(() => clock.pending().findLast((ms) => ms < SILENCE_MS))

let server: SocketServer
beforeEach(async () => {
  server = await startSocketServer()
})
afterEach(() => {
  vi.unstubAllGlobals()
  return server.stop()
})

function open(config: Partial<ReconnectingSocketConfig> = {}) {
  const clock = createTestClock()
  const session = testSession(server.apiBase)
  const messages: unknown[] = []
  const handle = openReconnectingLoomwellSocket(
    {
      session,
      path: '/events',
      authFrame: (access_token) => ({ type: 'subscribe', access_token }),
      backoffMs: eventsBackoffMs,
      onMessage: (message) => messages.push(message),
      ...config,
    },
    { openSocket: server.openSocket, clock },
  )
  return { clock, session, messages, handle, nextWait: () => nextWaitOf(clock) }
}

it('connects again after every close, with the newest token and the longest wait once it is reached', async () => {
  const { clock, session, handle, nextWait } = open()
  const waits: number[] = []
  // Nothing resets the backoff here, so the attempts count from 0 to 5 and the wait doubles from 1
  // s until it stays at 15 s.
  for (let attempt = 0; attempt < 6; attempt += 1) {
    const connection = await server.accept()
    expect(await connection.next()).toEqual({
      type: 'subscribe',
      access_token: session.accessToken(),
    })
    connection.close(1011)
    const wait = await nextWait()
    waits.push(wait)
    // Renewed during the wait: the next first frame has to read the token when it opens, not when
    // the wait began.
    session.renewToken()
    await clock.advance(wait)
  }
  expect(waits).toEqual([1000, 2000, 4000, 8000, 15_000, 15_000])
  const connection = await server.accept()
  await connection.next()
  handle.resetBackoff()
  // Even a normal close is followed by a new connection, and after the reset its wait is that of
  // attempt 0.
  connection.close(1000)
  expect(await nextWait()).toBe(1000)
})

it('tells of a connection that a proxy has opened and that leads nowhere', async () => {
  let failures = 0
  const { clock, nextWait } = open({ onError: () => (failures += 1) })
  await (await server.accept()).next()
  await clock.advance(SILENCE_MS)
  expect(failures).toBe(1)
  await clock.advance(await nextWait())
  await server.accept()
})

it('tells the seconds that are left, and nothing more once it is closed', async () => {
  const told: number[] = []
  const { clock, handle, nextWait } = open({
    backoffMs: chatStreamBackoffMs,
    onReconnectCountdown: (seconds) => told.push(seconds),
  })
  ;(await server.accept()).close(1006)
  await nextWait()
  await clock.advance(5000)
  // The first wait is 5 s: 5 is told at once, then one number a second. At the end comes the
  // connection, not a 0.
  expect(told).toEqual([5, 4, 3, 2, 1])
  ;(await server.accept()).close(1006)
  // The second countdown has to be running before the handle is closed; its 10 is the last number
  // told.
  await nextWait()
  handle.close()
  await clock.advance(60_000)
  expect(told).toEqual([5, 4, 3, 2, 1, 10])
  expect(server.count()).toBe(2)
})

it('hands on every message that parses, and what does not parse as it came', async () => {
  const invalid: unknown[] = []
  const { messages } = open({ onInvalidMessage: (data) => invalid.push(data) })
  const connection = await server.accept()
  for (const text of ['[]', 'null', 'no json', '{"type":"ack"}']) connection.sendRaw(text)
  connection.sendRaw(new Uint8Array([1, 2]))
  // The third is the binary frame, which is not text and so is not parsed. A parsed null is falsy
  // and goes the same way.
  await vi.waitUntil(() => invalid.length === 3)
  expect(messages).toEqual([[], { type: 'ack' }])
  expect(invalid.slice(0, 2)).toEqual(['null', 'no json'])
})

it('comes back with a newer token when the server refuses the one it has, whoever hangs up', async () => {
  const { clock, session, handle, nextWait } = open()
  session.replaceToken = () => Promise.resolve(session.renewToken())
  // In the first round the server hangs up too; in the second the handle has to do so once it has
  // a newer token. Either way one reconnection follows, and two renewals lead to token-2.
  for (const hangsUp of [true, false]) {
    const connection = await server.accept()
    const { access_token } = await connection.next()
    expect(access_token).toBe(session.accessToken())
    handle.replaceToken()
    if (hangsUp) connection.close(4401)
    await connection.closed
    await clock.advance(await nextWait())
  }
  expect((await (await server.accept()).next()).access_token).toBe('token-2')
})

it('ends with its session and never asks another deployment', async () => {
  const { clock, session, handle } = open()
  const connection = await server.accept()
  await connection.next()
  session.end()
  expect(await connection.closed).toEqual({ code: 1000, reason: 'app-socket-closed' })
  // Longer than any wait, so a reconnection left behind would show in the count.
  await clock.advance(60_000)
  expect([handle.isOpen(), server.count()]).toEqual([false, 1])
})

it('starts over as soon as the machine has a network again, whether or not the old connection is known to be dead', async () => {
  const window = new EventTarget()
  // Has to come before open, which adds its listener to the window there is at that moment.
  vi.stubGlobal('window', window)
  const { clock, handle, nextWait } = open()
  const first = await server.accept()
  await first.next()
  // The server has not closed the first connection, so the handle must hang up itself.
  window.dispatchEvent(new Event('online'))
  await first.closed
  const second = await server.accept()
  await second.next()
  second.close(1006)
  await nextWait()
  // This time a wait is running. The third connection comes although the clock stands still.
  window.dispatchEvent(new Event('online'))
  const third = await server.accept()
  await third.next()
  // Long enough for the cancelled wait to run out if it were still there, and short of the 30 s
  // after which silence ends a connection.
  await clock.advance(20_000)
  handle.close()
  window.dispatchEvent(new Event('online'))
  await third.closed
  expect(server.count()).toBe(3)
})

it('tries again at once when another connection of its session gets through after a break', async () => {
  const { clock, session, nextWait } = open()
  // A clock of its own lets the other socket's waits pass while those of the first stand still.
  const other = createTestClock()
  openReconnectingLoomwellSocket(
    {
      session,
      path: '/other',
      authFrame: () => ({}),
      backoffMs: () => 3000,
      onMessage: (_, handle) => handle.resetBackoff(),
    },
    { openSocket: server.openSocket, clock: other },
  )
  for (const connection of [await server.accept(), await server.accept()]) connection.close(1006)
  await clock.advance(await nextWait())
  ;(await server.accept()).close(1006)
  // Two attempts have failed by now, the fewest after which a socket lets itself be called back
  // early.
  expect(await nextWait()).toBe(2000)

  const comeBack = async () => {
    await other.advance(await nextWaitOf(other))
    return server.accept()
  }
  // One that is lost again and again is no sign of a deployment that is back.
  const short = await comeBack()
  // The other socket has one failure behind it, at 0 s. From first to last failure that is no time
  // at all, so this answer does not count as a return.
  short.send({ type: 'ack' })
  short.close(1011)
  const lost = await comeBack()
  expect(lost.path).toBe('/v1/other')
  // Failures at 3 s and 6 s on the other clock now span 3 s, which is enough for a break. The next
  // answer, at 9 s, announces the return.
  lost.close(1006)
  ;(await comeBack()).send({ type: 'ack' })
  // The first socket's wait of 2 s has not passed on its clock; the announcement alone has brought
  // it here.
  expect((await server.accept()).path).toBe('/v1/events')
  session.end()
})
