/*
 * Runs conversation rooms against a local socket server and checks what goes over the wire as well
 * as what listeners get. `follow` and `listen` join a room and record what they hear; `admit`
 * plays the deployment, taking the next connection and acknowledging it. A test thus alternates
 * between joining, admitting and sending, and each `admit` stands for one new socket. Reconnection
 * waits pass on a test clock instead of in real time.
 */
import type { JsonRecord } from '@shared/json/records'
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  startSocketServer,
  type ServerConnection,
  type SocketServer,
} from '../../sockets/testing/socketServer'
import {
  ack,
  CONVERSATION,
  gap,
  live,
  OTHER_RUN,
  replayed,
  RUN,
  streamEnd,
  uuid,
} from '../agentRuns/testing/sampleRuns'
import type { AgentRunFrame } from '../agentRuns/frames'
import type { AgentRunStreamOptions } from '../agentRuns/stream'
import { createConversationEvents, type ConversationEvents } from './index'

let server: SocketServer
let events: ConversationEvents
let clock: ReturnType<typeof createTestClock>
// Server, clock and rooms are new for each test, so no cursor or listener carries over.
beforeEach(async () => {
  server = await startSocketServer()
  clock = createTestClock()
  events = createConversationEvents({
    session: testSession(server.apiBase),
    openSocket: server.openSocket,
    clock,
  })
})
afterEach(() => server.stop())

/**
 * The options are spread last and can replace the subscriptions or the conversation. `types` is a
 * function because frames keep arriving after `follow` returns.
 */
function follow(runIds: string[], options: Partial<AgentRunStreamOptions> = {}) {
  const frames: AgentRunFrame[] = []
  const handle = events.openAgentRunStream({
    mode: 'chat',
    conversationId: CONVERSATION,
    subscriptions: runIds.map((runId) => ({ runId })),
    onFrame: (frame) => frames.push(frame),
    ...options,
  })
  return { handle, frames, types: () => frames.map((frame) => frame.type) }
}

/**
 * Puts openings, events, sync requests and errors into one list, so that a test can compare their
 * order too.
 */
function listen() {
  const heard: unknown[] = []
  const leave = events.subscribeToConversationChatEvents(CONVERSATION, {
    onOpen: () => heard.push('open'),
    onEvent: (event) => heard.push(event.type),
    onSyncRequired: () => heard.push('sync'),
    onError: (message) => heard.push(message),
  })
  return { heard, leave }
}

/**
 * Wraps a run frame as a room carries it. The outer cursor repeats the event's number or else the
 * status number, and is null for frames that have neither.
 */
const inRoom = (payload: JsonRecord): JsonRecord => {
  const event = payload.event as JsonRecord | undefined
  return {
    channel: 'agent_runs',
    type: payload.type,
    cursor: event?.event_seq ?? payload.status_seq ?? null,
    payload,
  }
}

/** Accepts the next connection as a deployment that carries runs in its rooms. */
async function admit(
  highWater = 0,
): Promise<{ connection: ServerConnection; request: JsonRecord }> {
  // The subscription must be read before it is answered, because the run acknowledgement repeats
  // its request id and starting points. A room without runs gets just the plain acknowledgement.
  const connection = await server.accept()
  const request = await connection.next()
  connection.send({ type: 'ack', cursors: {}, agent_runs: true })
  const runs = request.agent_runs as { request_id: string; subscriptions: JsonRecord[] } | undefined
  if (runs) {
    const windows = runs.subscriptions.map(
      ({ run_id, after_seq }) => [String(run_id), Number(after_seq), highWater] as const,
    )
    connection.send(inRoom(ack(runs.request_id, windows)))
  }
  return { connection, request }
}

/** Longer waits are for a server that stays silent. */
const passReconnectWait = async () =>
  clock.advance(await vi.waitUntil(() => clock.pending().find((ms) => ms <= 15_000)))

it('lets everybody in a conversation hear its events over one socket', async () => {
  const first = listen()
  const { connection, request } = await admit()
  expect(request).toMatchObject({ channels: ['chat'], conversation_id: CONVERSATION, cursors: {} })
  await vi.waitUntil(() => first.heard.length === 1)
  // Joins after the acknowledgement, yet is expected to hear 'open' as the first one did, without
  // a second socket.
  const second = listen()
  connection.send(
    { channel: 'chat', type: 'compaction_status', cursor: 7, payload: {} },
    { type: 'sync_required', channel: 'chat' },
    { type: 'error', code: 'overloaded', message: 'Too many listeners' },
  )
  // The last entry is the room's own text, not the message that the server sent.
  const all = ['open', 'compaction_status', 'sync', 'Realtime chat event socket failed.']
  await vi.waitUntil(() => second.heard.length === all.length)
  expect([first.heard, second.heard, server.count()]).toEqual([all, all, 1])

  first.leave()
  // One listener leaving brings a new socket, which goes on after event 7.
  expect((await admit()).request).toMatchObject({ cursors: { chat: 7 } })
  second.leave()
  // The second call must change nothing: the count stays at the two sockets opened so far.
  second.leave()
  expect(server.count()).toBe(2)
})

it('asks again for chat events that were announced but never came', async () => {
  listen()
  // The first acknowledgement announces 3, which becomes the starting point. The next announces 9,
  // but no event arrives, so the third connection must ask from 3 again; starting from 9 would
  // lose what lies between.
  for (const [known, newest] of [
    [undefined, 3],
    [3, 9],
    [3, 9],
  ]) {
    const connection = await server.accept()
    expect((await connection.next()).cursors).toEqual(known === undefined ? {} : { chat: known })
    connection.send({ type: 'ack', cursors: { chat: newest } })
    connection.close(1012)
    await passReconnectWait()
  }
})

it('brings late followers of a run up to date without disturbing the others', async () => {
  const early = follow([RUN])
  const { connection } = await admit(1)
  connection.send(inRoom(replayed(1, 1)), inRoom(streamEnd(1)), inRoom(live(2)))
  // Four frames: the acknowledgement, the replayed event, the end of the replay and the live
  // event.
  await vi.waitUntil(() => early.frames.length === 4)

  const late = follow([RUN, OTHER_RUN], {
    subscriptions: [{ runId: RUN, afterSeq: 2 }, { runId: OTHER_RUN }],
  })
  // The late follower brings a second run, so the room connects again. It asks for the first run
  // after 2, where both followers stand, and for the new one from 0.
  const { connection: shared, request } = await admit(2)
  expect(request.agent_runs).toMatchObject({
    subscriptions: [
      { run_id: RUN, after_seq: 2 },
      { run_id: OTHER_RUN, after_seq: 0 },
    ],
  })
  shared.send(inRoom(streamEnd(2)), inRoom(replayed(1, 2, { run_id: OTHER_RUN })))
  await vi.waitUntil(() => late.frames.length === 3)
  expect(late.types()).toEqual([
    'agent_run_subscribe_ack',
    'agent_run_stream_end',
    'agent_run_event',
  ])
  // The early follower sees the new acknowledgement and stream end of its own run, but not the
  // event of the other.
  expect(early.types().slice(4)).toEqual(['agent_run_subscribe_ack', 'agent_run_stream_end'])
})

it('resumes where the follower who knows least stands', async () => {
  follow([RUN])
  await admit()
  follow([RUN, OTHER_RUN], {
    subscriptions: [
      { runId: RUN, afterSeq: 2 },
      { runId: OTHER_RUN, afterSeq: 3 },
    ],
    afterStatusSeq: 4,
  })
  // For the shared run the starting points are 0 and 2, so the room asks from 0. The other run has
  // one follower and starts at its 3. The status cursor is likewise the lower of 0 and 4.
  expect((await admit()).request.agent_runs).toMatchObject({
    after_status_seq: 0,
    subscriptions: [
      { run_id: RUN, after_seq: 0 },
      { run_id: OTHER_RUN, after_seq: 3 },
    ],
  })
})

it('hands on no frame that breaks the agreement, but the request to start over', async () => {
  const one = follow([RUN])
  const other = follow([OTHER_RUN])
  const { connection } = await admit(3)
  const liveGap = gap({ phase: 'live', replay_high_water: 9 })
  // Each breaks one thing: a replay limit of 2 where 3 was acknowledged, a cursor that differs
  // from the event number, a stray member, another `v`, and a stream end at 2 instead of 3.
  const unsound: JsonRecord[] = [
    inRoom(replayed(1, 2)),
    { ...inRoom(replayed(1, 3)), cursor: 2 },
    { ...inRoom(replayed(1, 3)), trace: 'x' },
    inRoom({ ...replayed(1, 3), v: 2 }),
    inRoom(streamEnd(2)),
  ]
  connection.send(inRoom(liveGap), ...unsound, inRoom(live(1, { run_id: uuid(3) })))
  await vi.waitUntil(() => other.frames.length === 2)
  // The gap is handed on as it is, while each unsound frame turns into a request to resync this
  // run. The last frame names a run that nobody follows.
  expect(one.frames.slice(1)).toMatchObject([
    { type: 'agent_run_gap' },
    ...unsound.map(() => ({ type: 'agent_run_resync', scope: 'run', run_id: RUN })),
    { type: 'agent_run_error', code: 'internal_error' },
  ])
  // Trouble in one run stays with its follower; the frame of the unknown run reaches both as an
  // error.
  expect(other.types()).toEqual(['agent_run_subscribe_ack', 'agent_run_error'])
})

it('resumes after the events that came in order', async () => {
  follow([RUN])
  const { connection } = await admit(2)
  // Event 12 arrives while 2 is still missing, so the room must resume after 1.
  connection.send(inRoom(replayed(1, 2)), inRoom(live(12)), { type: 'heartbeat' })
  connection.close(1012)
  await passReconnectWait()
  expect((await admit()).request.agent_runs).toMatchObject({
    after_status_seq: 0,
    subscriptions: [{ run_id: RUN, after_seq: 1 }],
  })
})

it.each([
  ['does not announce them', { type: 'ack', cursors: {} }],
  ['refuses the channel', { type: 'error', code: 'invalid_channels', message: 'No such channel' }],
])('follows runs on their own socket when the deployment %s', async (_, answer) => {
  const { handle, frames } = follow([RUN])
  const room = await server.accept()
  await room.next()
  room.send(answer)
  const legacy = await server.accept()
  // The followers do nothing for this: the room itself opens the legacy stream and subscribes
  // again there.
  const request = await legacy.next()
  expect([legacy.path, request.type]).toEqual(['/v1/agent-runs/stream', 'agent_run_subscribe'])
  legacy.send(ack(String(request.request_id), [[RUN, 0, 1]]), replayed(1, 1))
  await vi.waitUntil(() => frames.length === 2)
  // The handle from before the switch still works: it reports the cursor reached on the legacy
  // stream and closes that stream.
  expect(handle.getCursors()).toEqual(new Map([[RUN, 1]]))
  handle.close()
  expect((await legacy.closed).reason).toBe('app-socket-closed')
})

it('takes at most 50 runs into a room, over all its followers', () => {
  const runs = (from: number, count: number) =>
    Array.from({ length: count }, (_, index) => `run ${from + index}`)
  follow(runs(0, 50))
  // Run 49 is already in the room, so these two add one and would make 51.
  expect(() => follow(runs(49, 2))).toThrow('Invalid Agent Run subscriptions.')
  // The same 50 runs add nothing to the union, so a second follower is welcome. The refused one
  // before it must not have left its extra run behind.
  expect(() => follow(runs(0, 50))).not.toThrow()
  // An explicit undefined replaces the default conversation that `follow` fills in.
  expect(() => follow([RUN], { conversationId: undefined })).toThrow(
    'Chat subscriptions require a conversation ID.',
  )
})
