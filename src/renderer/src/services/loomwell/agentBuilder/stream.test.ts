/*
 * Runs the builder chat stream against a local socket server and a clock that the test moves by
 * hand. The test sends sound and unsound frames, leaves a gap in the numbers and closes it, then
 * breaks the connection twice. What it watches is the frames handed on, the cursor named in the
 * next subscription and the wait before a new connection.
 */
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startSocketServer, type SocketServer } from '../../sockets/testing/socketServer'
import { builderEvent, chat, CHAT } from './testing/builderRecords'
import { openBuilderChatStream, type BuilderStreamFrame } from './stream'

let server: SocketServer
beforeEach(async () => {
  server = await startSocketServer()
})
afterEach(() => server.stop())

it('hands on every sound frame and resumes after the last event without a gap', async () => {
  const clock = createTestClock()
  const frames: BuilderStreamFrame[] = []
  const handle = openBuilderChatStream(
    { chatId: CHAT, onFrame: (frame) => frames.push(frame) },
    { session: testSession(server.apiBase), openSocket: server.openSocket, clock },
  )
  const connection = await server.accept()
  expect(await connection.next()).toMatchObject({ type: 'subscribe', chat_id: CHAT, after_seq: 0 })
  const event = (seq: number) => ({ type: 'event', event: builderEvent(seq) })
  connection.send(
    { type: 'builder_snapshot', chat: chat({ colour: 'kept' }) },
    { type: 'builder_snapshot', chat: chat(), trace: 'x' },
    { type: 'heartbeat' },
    event(1),
    event(2),
    event(4),
    event(1),
  )
  // Seven messages went out, but the snapshot with an extra member and the heartbeat are dropped.
  await vi.waitUntil(() => frames.length === 5)
  expect(
    frames.map((frame) => (frame.type === 'builder_event' ? frame.event.seq : frame.type)),
  ).toEqual(['builder_snapshot', 1, 2, 4, 1])
  // Event 4 was handed on, yet 3 is absent, so the cursor stays at 2. Once 3 arrives it moves on
  // to 4 in one go.
  expect(handle.getCursor()).toBe(2)
  connection.send(event(3), { type: 'error', code: 'busy', message: 'Later' })
  await vi.waitUntil(() => frames.length === 7)
  connection.close(1012)
  // Moves the clock by exactly the wait that is pending, so the reconnection comes due.
  await clock.advance(await vi.waitUntil(() => clock.pending()[0]))
  const next = await server.accept()
  expect(await next.next()).toMatchObject({ after_seq: 4 })

  // Each break after a sound frame is the first one.
  next.send(event(5))
  // The cursor moves after the backoff was reset, so closing earlier could still find the longer
  // wait.
  await vi.waitUntil(() => handle.getCursor() === 5)
  next.close(1012)
  await vi.waitUntil(() => clock.pending().length > 0)
  expect(clock.pending().at(-1)).toBe(1000)
})
