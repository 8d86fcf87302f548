/*
 * Runs the legacy stream against a test socket server and a clock moved by hand. The connection
 * cases show that cursors survive a lost connection and that several unsound messages on one
 * connection lead to a single report. `open` collects the frames and errors handed to the
 * follower. Options that cannot work are expected to throw from the opening call itself.
 */
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startSocketServer, type SocketServer } from '../../sockets/testing/socketServer'
import { ack, CONVERSATION, live, OTHER_RUN, replayed, RUN } from './testing/sampleRuns'
import type { AgentRunFrame } from './frames'
import { openLegacyAgentRunStream } from './legacyStream'
import type { AgentRunStreamOptions } from './stream'

let server: SocketServer
beforeEach(async () => {
  server = await startSocketServer()
})
afterEach(() => server.stop())

function open(options: Partial<AgentRunStreamOptions> = {}) {
  const clock = createTestClock()
  const frames: AgentRunFrame[] = []
  const errors: string[] = []
  const handle = openLegacyAgentRunStream(
    {
      mode: 'chat',
      conversationId: CONVERSATION,
      subscriptions: [{ runId: RUN, afterSeq: 2 }],
      onFrame: (frame) => frames.push(frame),
      onError: (error) => errors.push(error.message),
      ...options,
    },
    { session: testSession(server.apiBase), openSocket: server.openSocket, clock },
  )
  // Waits until a retry is scheduled, moves the clock by that wait and takes the connection that
  // follows.
  const reconnect = async () => {
    await clock.advance(await vi.waitUntil(() => clock.pending().at(-1)))
    return server.accept()
  }
  return { handle, frames, errors, reconnect }
}

it('resumes every run after its last event in order', async () => {
  const { handle, frames, reconnect } = open()
  const first = await server.accept()
  const request = await first.next()
  expect(request).toMatchObject({
    type: 'agent_run_subscribe',
    access_token: 'token-0',
    mode: 'conversation',
    subscriptions: [{ run_id: RUN, after_seq: 2 }],
  })
  // Event 5 leaves out 4: it is passed on like the others, yet the cursor stays at 3 because 4 is
  // still missing.
  first.send(ack(String(request.request_id), [[RUN, 2, 3]]), replayed(3, 3), live(5))
  await vi.waitUntil(() => frames.length === 3)
  expect(handle.getCursors()).toEqual(new Map([[RUN, 3]]))
  first.close(1012)
  const second = await reconnect()
  // Asking after 3 gets event 4 replayed; asking after 5 would lose it.
  expect(await second.next()).toMatchObject({ subscriptions: [{ run_id: RUN, after_seq: 3 }] })
})

it('asks its follower once a connection to start over, whatever else is wrong', async () => {
  const { frames, errors, reconnect } = open()
  const first = await server.accept()
  const request = await first.next()
  // It acknowledges the run from 0, though the request said 2.
  const wrongCursor = ack(String(request.request_id), [[RUN, 0, 3]])
  // The event comes before any acknowledgement and is the one failure reported; the next two are
  // unsound as well but add nothing.
  first.send(replayed(3, 3), wrongCursor, { type: 'chatter' })
  await vi.waitUntil(() => errors.length === 1)
  first.close(1012)
  const second = await reconnect()
  const next = await second.next()
  // The refused event 3 moved no cursor, so this connection asks after 2 again.
  second.send(ack(String(next.request_id), [[RUN, 2, 3]]))
  await vi.waitUntil(() => frames.length === 2)
  expect(frames).toMatchObject([
    { type: 'agent_run_resync', scope: 'run', run_id: RUN },
    { type: 'agent_run_subscribe_ack' },
  ])
  expect(errors).toHaveLength(1)
})

const runs = (count: number) => Array.from({ length: count }, (_, run) => ({ runId: `run ${run}` }))

// The cases build on the defaults of `open`: `global` alone fails because the default conversation
// is still there.
it.each<[string, Partial<AgentRunStreamOptions>]>([
  ['Chat subscriptions require a conversation ID.', { conversationId: ' ' }],
  ['Global subscriptions cannot include a conversation ID.', { mode: 'global' }],
  [
    'At least one Agent Run subscription is required for owner mode.',
    { mode: 'global', conversationId: undefined, subscriptions: [] },
  ],
  ['At most 50 Agent Run subscriptions are allowed.', { subscriptions: runs(51) }],
  [
    'Each Agent Run may be subscribed once.',
    { subscriptions: [{ runId: OTHER_RUN }, { runId: OTHER_RUN, afterSeq: 1 }] },
  ],
])('refuses at once: %s', (message, options) => {
  expect(() => open(options)).toThrow(message)
})
