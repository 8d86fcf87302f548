/*
 * Checks when the events socket gives up a silent connection, with a real socket server and a test
 * clock. Messages travel in real time while silence is measured by the clock, so a test waits
 * until a heartbeat is heard before it moves the clock on.
 */
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openEventsSocket } from './eventsSocket'
import { startSocketServer, type SocketServer } from './testing/socketServer'

let server: SocketServer
beforeEach(async () => {
  server = await startSocketServer()
})
afterEach(() => server.stop())

function listen() {
  const clock = createTestClock()
  let beats = 0
  const config = {
    session: testSession(server.apiBase),
    subscription: () => ({ channels: ['inbox'], cursors: {} }),
    onHeartbeat: () => (beats += 1),
    onEvent: () => {},
  }
  const socket = openEventsSocket(config, { openSocket: server.openSocket, clock })
  const heard = (count: number) => vi.waitUntil(() => beats === count)
  return { clock, socket, heard }
}

it('leaves a connection whose network is gone, by the pauses that the deployment makes', async () => {
  const { clock, heard } = listen()
  const first = await server.accept()
  await first.next()
  first.send({ type: 'ack' })
  for (let beat = 1; beat <= 3; beat += 1) {
    first.send({ type: 'heartbeat' })
    await heard(beat)
    await clock.advance(60_000)
  }
  // The loop has already let 60 s pass since the third heartbeat. This makes 179 s of silence,
  // just short of three pauses of a minute; the next 2 s cross that line and cover the first wait
  // of 1 s.
  await clock.advance(119_000)
  expect(server.count()).toBe(1)
  await clock.advance(2000)
  await (await server.accept()).next()
  await first.closed
})

it('leaves a connection on which nobody ever answers, but none whose deployment has no heartbeat', async () => {
  const { clock, socket } = listen()
  await (await server.accept()).next()
  // 30 s without an answer, then the first wait of 1 s.
  await clock.advance(31_000)
  const second = await server.accept()
  await second.next()
  second.send({ type: 'ack' }, { type: 'heartbeat' })
  // A single heartbeat shows no pause to measure by, so no timer may be left.
  await vi.waitUntil(() => clock.pending().length === 0)
  await clock.advance(3_600_000)
  expect(server.count()).toBe(2)
  socket.close()
})
