/*
 * Runs whole chat turns against a socket server that is started anew for each test, with the test
 * playing the deployment. A test calls `streams`, accepts the connection through `admit` or
 * `server.accept`, reads the frames that arrive and sends events back. `told` gathers callbacks in
 * the order of their calls, and the promise of the call gives the outcome. Waits between
 * connections and reads are stepped through with `reconnect`, `pass` and `clock.advance`, so these
 * steps have to follow the order in which the client acts.
 */
import type { LocalBridgeConnectionStatus } from '@shared/bridge'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startSocketServer, type SocketServer } from '../sockets/testing/socketServer'
import type { ChatControlFunctions } from './callbacks'
import { eventsOfTurn, followTurn, storedConversation } from './testing/followedTurn'

let server: SocketServer
beforeEach(async () => {
  server = await startSocketServer()
})
afterEach(() => server.stop())

/**
 * Each entry of `told` is a callback's name followed by its arguments; joining the deltas shows
 * repeated or missing text at once.
 */
const answerOf = (told: unknown[][]) =>
  told
    .filter(([name]) => name === 'onDelta')
    .map(([, delta]) => delta)
    .join('')

it('follows a new turn from its command to the final conversation', async () => {
  const { streams, callbacks, told, admit } = followTurn(server)
  const result = streams.streamChatMessage({ message: 'Hello', title: 'Plans' }, callbacks)
  const { connection, command } = await admit()
  // The ids differ from run to run, so only their type is checked. The `conversation` member is
  // there because the request names no existing conversation.
  expect(command).toEqual({
    type: 'start_turn',
    rule_confirmation_supported: true,
    request_id: expect.any(String),
    idempotency_key: expect.any(String),
    message: 'Hello',
    conversation: {
      project_id: null,
      scoped_loomwell_path: null,
      title: 'Plans',
      approve_mode: 'auto_review',
    },
  })
  const event = eventsOfTurn()
  const conversation = storedConversation(false)
  connection.send(event('answer_delta', { delta: 'Done.' }), event('done', { conversation }))
  expect(await result).toEqual(conversation)
  expect(await connection.closed).toEqual({ code: 1000, reason: 'done' })
  // The whole list is compared, so the order counts too: the status is cleared before `onTerminal`
  // and once more after it.
  expect(told).toEqual([
    ['onConnectionStatus', { state: 'connected' }],
    ['onAck', expect.objectContaining({ conversationId: 'C', turnId: 'T' })],
    [
      'onConnectionStatus',
      { state: 'connected', authenticated: true, conversationId: 'C', turnId: 'T' },
    ],
    ['onDelta', 'Done.'],
    ['onConnectionStatus', null],
    ['onTerminal', 'conversation'],
    ['onConnectionStatus', null],
  ])
})

it('resumes a turn after a lost connection, with the newest token and without repeating text', async () => {
  const { streams, callbacks, told, admit, reconnect, session } = followTurn(server)
  const result = streams.streamChatMessage({ message: 'Go on', conversationId: 'C' }, callbacks)
  const first = await admit()
  const event = eventsOfTurn(57)
  // Both events are built up front, so that the first can be sent again later as the very same
  // event.
  const [hello, world] = [
    event('answer_delta', { delta: 'Hello' }),
    event('answer_delta', { delta: ' world' }),
  ]
  first.connection.send(hello)
  // The text has to arrive before the connection breaks; otherwise the replay below would not
  // repeat anything.
  await vi.waitUntil(() => answerOf(told))
  first.connection.close(1006)
  // Renewed between the two connections, so the second has to ask for the token again and not
  // reuse the first one.
  session.renewToken()
  await reconnect()

  const connection = await server.accept()
  expect(await connection.next()).toMatchObject({ type: 'authenticate', access_token: 'token-1' })
  // The turn was admitted already, so the client subscribes to it and does not send the message
  // twice. It keeps the request id and asks for what follows number 57.
  expect(await connection.next()).toEqual({
    type: 'subscribe_conversation',
    request_id: first.command.request_id,
    conversation_id: 'C',
    after_conversation_seq: 57,
  })
  // The first delta now comes a second time; appending it again would give 'HelloHello world'.
  connection.send({ ...hello, delivery: 'replay' }, { ...world, delivery: 'replay' })
  connection.send(event('done', { conversation: storedConversation(false) }))
  await result
  expect(answerOf(told)).toBe('Hello world')
  // Statuses without a countdown, null among them, become undefined here and are filtered out,
  // which leaves one count from 5 down to 0.
  const seconds = told.map(([, status]) => (status as { retryInSeconds?: number })?.retryInSeconds)
  expect(seconds.filter((left) => left !== undefined)).toEqual([5, 4, 3, 2, 1, 0])
})

it('sends a message in doubt again under the same key, and says so when it gives up', async () => {
  const { streams, callbacks, clock, reconnect } = followTurn(server)
  const result = streams.streamChatMessage({ message: 'Hello' }, callbacks)
  // The rejection can come before the test gets round to expecting it, and would then be reported
  // as unhandled.
  result.catch(() => undefined)
  const commands: unknown[] = []
  // The wait doubles from 5 seconds and stays at 30: eight rounds, 185 seconds in all.
  for (const wait of [5, 10, 20, 30, 30, 30, 30, 30]) {
    const connection = await server.accept()
    // The first frame of a connection authenticates; the command is the second.
    await connection.next()
    const command = await connection.next()
    commands.push(command)
    connection.send({
      type: 'error',
      request_id: command.request_id,
      code: 'command_outcome_unknown',
    })
    expect(await connection.closed).toEqual({ code: 1000, reason: 'admission-retry' })
    expect(await reconnect()).toBe(wait)
  }
  ;(await server.accept()).close(1006)
  await expect(result).rejects.toThrow('Loomwell could not confirm whether the message was sent.')
  // Eight commands with one JSON text between them: the request id and the idempotency key stay
  // the same, so a message that did arrive can be recognised.
  expect(new Set(commands.map((command) => JSON.stringify(command))).size).toBe(1)
  // After giving up, no timer may be left that would connect again.
  expect(clock.pending()).toEqual([])
})

// 1012 is the close code of a restarting service, 1006 that of a connection lost without a closing
// handshake. Only the first lets a turn go on after an error.
it.each([
  ['goes on after the server restarts', 1012, false],
  ['fails when the connection is then lost', 1006, true],
])('reports an error inside a turn, which %s', async (_what, code, fails) => {
  const { streams, callbacks, told, admit, reconnect } = followTurn(server)
  const result = streams.streamChatMessage({ message: 'Hello' }, callbacks)
  const first = await admit()
  const event = eventsOfTurn()
  first.connection.send(event('error', { message: 'The tool broke.' }))
  await vi.waitUntil(() => told.some(([name]) => name === 'onError'))
  first.connection.close(code)
  // The rest of the test concerns only the restart, where the call is still running.
  if (fails) return expect(result).rejects.toThrow('The tool broke.')

  await reconnect()
  ;(await server.accept()).close(1006) // Still restarting.
  await reconnect()
  const second = await admit()
  second.connection.send(event('answer_delta', { delta: 'On' }))
  await vi.waitUntil(() => answerOf(told) === 'On')
  // The same code that ends the other case now leads to a new connection, because text has arrived
  // since the error.
  second.connection.close(1006)
  await reconnect()
  const third = await admit()
  third.connection.send(event('done', { conversation: storedConversation(false) }))
  await expect(result).resolves.toMatchObject({ id: 'C' })
})

it('goes on with a turn whose first events never come', async () => {
  const { streams, callbacks, told, admit } = followTurn(server)
  const result = streams.streamChatMessage({ message: 'Hello', conversationId: 'C' }, callbacks)
  const { connection, command } = await admit()
  const event = eventsOfTurn(57)
  // Built but never sent: it uses up a place in the sequence, so the next event arrives with a gap
  // before it.
  event('answer_delta', { delta: 'Lost' })
  const [second, done] = [
    event('answer_delta', { delta: 'Here' }),
    event('done', { conversation: storedConversation(false) }),
  ]
  connection.send(second, second, second)
  // The client asks twice for the missing event and gets only the later one each time. After that
  // it has to accept the gap.
  for (let replay = 1; replay <= 2; replay += 1) {
    expect(await connection.next()).toMatchObject({ after_conversation_seq: 57 })
    const ack = { type: 'ack', request_id: command.request_id }
    const again = { ...second, delivery: 'replay' }
    connection.send({ ...ack, conversation_id: 'C', turn_id: 'T' }, again)
  }
  connection.send(done)
  await result
  // The event was sent five times, three times live and twice as a replay, and still counts once.
  expect(answerOf(told)).toBe('Here')
  // No third request for a replay may follow.
  expect(connection.unread()).toEqual([])
})

it('steers and cancels on the live socket, and keeps a steer that came too late', async () => {
  const { streams, callbacks, admit } = followTurn(server)
  // `onControlReady` may come again after a reconnection, but a promise keeps the first controls
  // it was given.
  const ready = new Promise<ChatControlFunctions>((resolve) => {
    callbacks.onControlReady = resolve
  })
  const result = streams.streamChatMessage({ message: 'Hello' }, callbacks)
  const { connection } = await admit()
  const controls = await ready

  const cancelled = controls.cancelTurn()
  const cancel = await connection.next()
  expect(cancel).toMatchObject({ type: 'cancel_turn', turn_id: 'T', reason: 'user_requested' })
  // This acknowledgement answers the right request but names another turn, so the cancellation
  // must not pass as done.
  const ack = { type: 'ack', conversation_id: 'C', turn_id: 'other' }
  connection.send({ ...ack, request_id: cancel.request_id })
  await expect(cancelled).rejects.toThrow(
    'Chat command acknowledgement did not match the target turn.',
  )

  const steered = controls.steerTurn('Shorter')
  const steer = await connection.next()
  // The turn ends while the steer is still unanswered, which leaves open whether it was taken.
  connection.send(eventsOfTurn()('done', { conversation: storedConversation(false) }))
  await result
  const single = await server.accept()
  expect(await single.next()).toMatchObject({ type: 'authenticate' })
  const again = await single.next()
  // The request id is copied from the frame itself, so the comparison says that everything else in
  // the steer is unchanged.
  expect(again).toEqual({ ...steer, request_id: again.request_id })
  // Here another turn id is fine, unlike for the cancellation: the late steer was taken as a turn
  // of its own.
  single.send({ ...ack, request_id: again.request_id, disposition: 'turn' })
  expect(await steered).toMatchObject({ turnId: 'other', disposition: 'turn' })
  expect(await single.closed).toEqual({ code: 1000, reason: 'command-complete' })
  await expect(controls.cancelTurn()).rejects.toThrow('Chat turn already completed.')
})

it('lets a turn go on when the answer to a steer comes too late', async () => {
  const { streams, callbacks, admit, pass } = followTurn(server)
  const ready = new Promise<ChatControlFunctions>((resolve) => {
    callbacks.onControlReady = resolve
  })
  const result = streams.streamChatMessage({ message: 'Hello' }, callbacks)
  const { connection } = await admit()
  const steered = (await ready).steerTurn('Shorter')
  // The steer fails while the test is still passing time, so its rejection needs a handler
  // beforehand.
  steered.catch(() => undefined)
  const { request_id } = await connection.next()
  await pass(15_000)
  await expect(steered).rejects.toThrow('Chat command timed out.')
  // The error answers a request that nobody waits for any more. It must not be taken for a failure
  // of the turn, which ends well right after it.
  connection.send(
    { type: 'error', request_id, message: 'The agent did not answer in time.' },
    eventsOfTurn()('done', { conversation: storedConversation(false) }),
  )
  await expect(result).resolves.toMatchObject({ id: 'C' })
})

it('stops at once, even while the program looks for the folder of a conversation', async () => {
  // The folder status never settles, so the call hangs before it has opened any socket; the signal
  // has to end that wait as well.
  const { streams, callbacks } = followTurn(server, {
    localBridge: { status: () => new Promise(() => undefined) },
    app: { notifyChatCompleted: () => Promise.resolve() },
  })
  const stop = new AbortController()
  const request = { message: 'Hello', conversationId: 'C' }
  const result = streams.streamChatMessage(request, callbacks, stop.signal)
  stop.abort()
  await expect(result).rejects.toThrow('Chat generation stopped.')
  expect(server.count()).toBe(0)
})

it('ends with its session: nothing is sent afterwards, not even a pending steer', async () => {
  const { streams, callbacks, session, clock, admit, reads } = followTurn(server)
  const ready = new Promise<ChatControlFunctions>((resolve) => {
    callbacks.onControlReady = resolve
  })
  const result = streams.streamChatMessage({ message: 'Hello' }, callbacks)
  const { connection } = await admit()
  const steered = (await ready).steerTurn('Shorter')
  // Once the server has read the steer, it is surely on its way and not just queued when the
  // session ends.
  await connection.next()
  session.end()
  await expect(result).rejects.toMatchObject({
    name: 'AbortError',
    message: 'Chat generation stopped.',
  })
  await expect(steered).rejects.toThrow('Chat stream closed before command acknowledgement.')
  await expect((await ready).steerTurn('Longer')).rejects.toThrow('closed before acknowledgement')
  expect(await connection.closed).toEqual({ code: 4000, reason: 'client-stop' })
  // Nearly twelve minutes go by without a second connection or a read of the conversation.
  await clock.advance(700_000)
  expect([server.count(), reads.conversation.mock.calls.length]).toEqual([1, 0])
})

it('reads the final conversation until it holds the answer, and offers one notice of it', async () => {
  const connection = { id: 'folder', active: true } as LocalBridgeConnectionStatus
  // The notice fails on purpose: the turn must still give its conversation.
  const notifyChatCompleted = vi.fn(() => Promise.reject(new Error('No notices here')))
  const { streams, callbacks, reads, admit, pass } = followTurn(server, {
    localBridge: { status: () => Promise.resolve(connection) },
    app: { notifyChatCompleted },
  })
  // The first reading is unfinished and the second fails; both only lead to another one, and the
  // third ends the wait.
  reads.conversation
    .mockResolvedValueOnce(storedConversation(true))
    .mockRejectedValueOnce(new Error('No network'))
    .mockResolvedValueOnce(storedConversation(false))
  callbacks.shouldNotifyOnSuccess = () => true
  const result = streams.streamEditTurn('C', 'M', 'Better', callbacks)
  const { connection: turn, command } = await admit()
  expect(command).toMatchObject({
    type: 'edit_turn',
    user_message_id: 'M',
    message: 'Better',
    local_connection_id: 'folder',
  })
  // This last event carries no conversation, so the client has to read it for itself.
  turn.send(eventsOfTurn()('done', { status: 'succeeded', assistant_message_id: 'A' }))
  await pass(250)
  await pass(1000)
  expect(await result).toEqual(storedConversation(false))
  expect(notifyChatCompleted).toHaveBeenCalledExactlyOnceWith({
    conversationId: 'C',
    assistantMessageId: 'A',
    conversationTitle: 'Plans',
    accessToken: 'token-0',
  })
})

it('looks after a turn whose events the server cannot vouch for, even if a read hangs', async () => {
  const { streams, callbacks, reads, admit, pass } = followTurn(server)
  // The first read never settles. Only a time limit of the client's own lets the second one
  // happen.
  reads.conversation
    .mockReturnValueOnce(new Promise(() => undefined))
    .mockResolvedValueOnce(storedConversation(false))
  const activeTurn = { turn_id: 'T', status: 'running', resume_from_seq: 7 }
  const result = streams.attachChatConversation('C', activeTurn, callbacks)
  const { connection, command } = await admit()
  expect(command).toMatchObject({ type: 'subscribe_conversation', after_conversation_seq: 7 })
  const sync = { type: 'sync_required', channel: 'chat', conversation_id: 'C', turn_id: 'T' }
  // The first notice names another turn and the second the one followed here.
  connection.send({ ...sync, turn_id: 'other' }, sync)
  await pass(0)
  await pass(30_000) // The read ends without an answer.
  await pass(5000)
  expect(await result).toEqual(storedConversation(false))
  expect(reads.conversation).toHaveBeenCalledTimes(2)
})

it('replaces a connection that has fallen silent', async () => {
  const { streams, callbacks, admit, pass, reconnect } = followTurn(server)
  const result = streams.streamChatMessage({ message: 'Hello' }, callbacks)
  const { connection } = await admit()
  // After 45 silent seconds the client subscribes again to see whether the server still answers,
  // and 10 seconds later it gives the connection up.
  await pass(45_000)
  expect(await connection.next()).toMatchObject({ type: 'subscribe_conversation' })
  await pass(10_000)
  expect(await connection.closed).toEqual({ code: 4002, reason: 'liveness-probe-unanswered' })
  await reconnect()
  const second = await admit()
  second.connection.send(eventsOfTurn()('done', { conversation: storedConversation(false) }))
  await result
})

it('notices the end of a turn by itself where the server does not recover turns', async () => {
  const { streams, callbacks, reads, admit, pass } = followTurn(server)
  // The first look finds the turn still running and the second finds it finished, each after 30
  // seconds without any event.
  reads.conversation.mockResolvedValueOnce(storedConversation(true))
  reads.conversation.mockResolvedValueOnce(storedConversation(false))
  const result = streams.streamChatMessage({ message: 'Hello' }, callbacks)
  await admit({})
  await pass(30_000)
  await pass(30_000)
  expect(await result).toEqual(storedConversation(false))
})
