/*
 * Exercises control commands at two levels. A table feeds single answers to commandOutcome, which
 * needs no connection. The later tests run sendChatStreamCommand against a socket server started
 * before each test, playing the deployment's side frame by frame. Each send gets a clock of its
 * own, so the time limit passes without real waiting.
 */
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startSocketServer, type SocketServer } from '../sockets/testing/socketServer'
import { commandOutcome, isSteerMissedTurn, sendChatStreamCommand } from './commands'
import type { CalendarSubmission, ControlCommand } from './frames'

const turn = { conversation_id: 'C', turn_id: 'T' }
const steer: ControlCommand = {
  type: 'steer_turn',
  idempotency_key: 'key',
  ...turn,
  message: 'Shorter',
  attachments: [],
}
const cancel: ControlCommand = { type: 'cancel_turn', ...turn, reason: 'user_requested' }
const submission: CalendarSubmission = {
  type: 'start_turn',
  conversation_id: null,
  conversation: { approve_mode: 'auto_review' },
  message: 'Lunch at noon',
  idempotency_key: 'key',
  attachments: [],
  calendar_submission: { version: 1, intent: 'automatic', input_kind: 'voice' },
}
const target = { conversationId: 'C', turnId: 'T' }
/**
 * With null ids any conversation and turn will do, but an acknowledgement must still name both.
 */
const anywhere = { conversationId: null, turnId: null }
const ack = { type: 'ack', ...turn }
const MISMATCH = 'Chat command acknowledgement did not match the target turn.'

it.each([
  ['cancel', cancel, target, ack, null],
  ['cancel of another turn', cancel, target, { ...ack, turn_id: 'U' }, MISMATCH],
  ['steer of another turn', steer, target, { ...ack, turn_id: 'U' }, MISMATCH],
  ['steer that became a turn', steer, target, { ...ack, turn_id: 'U', disposition: 'turn' }, null],
  [
    'steer elsewhere',
    steer,
    target,
    { ...ack, conversation_id: 'D', disposition: 'turn' },
    MISMATCH,
  ],
  ['unnamed turn', submission, anywhere, { type: 'ack', conversation_id: 'C' }, MISMATCH],
  ['unadmitted submission', submission, anywhere, { ...ack, disposition: 'turn' }, MISMATCH],
  ['submission', submission, anywhere, { ...ack, disposition: 'turn', accepted_at: 'now' }, null],
  ['refusal', cancel, target, { type: 'error' }, 'Chat command failed.'],
])('judges the answer to a command: %s', (_what, command, expected, answer, failure) => {
  const outcome = commandOutcome(command, expected, answer)
  // A failure is returned here, not thrown, so null stands for an accepted acknowledgement.
  expect(outcome instanceof Error ? outcome.message : null).toBe(failure)
})

let server: SocketServer
beforeEach(async () => {
  server = await startSocketServer()
})
afterEach(() => server.stop())

function send(command: ControlCommand) {
  const clock = createTestClock()
  const session = testSession(server.apiBase)
  const context = { session, clock, openSocket: server.openSocket }
  const outcome = sendChatStreamCommand(context, command, anywhere)
  // The outcome may reject while a test is still awaiting a frame. This handler prevents an
  // unhandled rejection, and the returned promise still rejects for the assertion.
  outcome.catch(() => undefined)
  return { clock, outcome }
}

it('sends a submission only to a deployment that keeps calendar conversations', async () => {
  const capable = send(submission)
  const first = await server.accept()
  const authenticate = await first.next()
  // The submission is held back until the authentication's acknowledgement reports the capability,
  // so only one frame has come.
  expect(first.unread()).toEqual([])
  const { request_id } = authenticate
  first.send({ type: 'ack', request_id, capabilities: { calendar_conversations: 1 } })
  const sent = await first.next()
  expect(sent).toEqual({ ...submission, request_id: sent.request_id })
  // The submission was sent but not answered, so the close leaves its outcome unknown.
  first.close(1011)
  await expect(capable.outcome).rejects.toThrow(
    'Chat command socket closed before acknowledgement.',
  )

  const older = send(submission)
  const second = await server.accept()
  second.send({ type: 'ack', request_id: (await second.next()).request_id })
  await expect(older.outcome).rejects.toThrow(
    'Calendar conversations need a newer Loomwell server.',
  )
  // The refusal is decided on the client, which closes the socket itself without having sent the
  // submission.
  expect(await second.closed).toEqual({ code: 1000, reason: 'command-error' })
  expect(second.unread()).toEqual([])
})

it('tells a steer that missed its turn from other failures, and waits 15 s for an answer', async () => {
  const missed = send(steer)
  const connection = await server.accept()
  // A steer follows the authentication at once, without waiting for its answer, so two frames can
  // be read before anything is sent back.
  const [authenticate, command] = [await connection.next(), await connection.next()]
  // Answers are matched by request id. The first error only marks the authentication as refused,
  // and the second one settles the steer.
  connection.send(
    { type: 'error', request_id: authenticate.request_id, message: 'Not for the command' },
    { type: 'error', request_id: command.request_id, code: 'turn_not_running', message: 'Over' },
  )
  expect(isSteerMissedTurn(await missed.outcome.catch((error: unknown) => error))).toBe(true)

  const unanswered = send(cancel)
  await server.accept()
  // Reaches CONTROL_ACK_MS exactly. A timeout is no refused token, so the command is not sent a
  // second time.
  await unanswered.clock.advance(15_000)
  await expect(unanswered.outcome).rejects.toThrow('Chat command timed out.')
})
