/*
 * Runs the chat stream end to end: each test has a fresh deployment, talks to it over a real
 * socket and judges the frames that come back, in places also the stored conversation over HTTP.
 * `connect` signs in and authenticates, `until` waits for a fitting frame, and the small helpers
 * below read numbers and text out of the collected frames.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../../index.ts'
import { caller, openSocket } from '../../testing/caller.ts'

type Frame = Record<string, unknown>

let deployment: SampleDeployment
beforeEach(async () => {
  // An agent that works a hundred times as fast as usual, for clients that are as slow as ever.
  const clock = {
    now: () => Date.now(),
    after(ms: number, run: () => void) {
      // Delays under ten seconds shrink to a hundredth, so 5 seconds become 50 ms. From ten
      // seconds on they stay whole, so the limit for the first frame does not shrink to 100 ms.
      // `now` is not sped up.
      const timer = setTimeout(run, ms < 10_000 ? ms / 100 : ms)
      return () => clearTimeout(timer)
    },
  }
  deployment = await createSampleDeployment({ clock })
})
afterEach(() => deployment.close())

async function connect() {
  const [maria] = deployment.data.people
  const { access_token } = deployment.sessions.signIn(maria?.id ?? '')
  const socket = await openSocket(deployment, '/v1/chat-stream')
  socket.send({ type: 'authenticate', request_id: 'auth', access_token, stream_first_answers: 1 })
  /** Waits for the first frame that fits. */
  const until = async (fits: (frame: Frame) => boolean) => {
    // Starts at the first frame on each call, so a frame that arrived long ago is found too, and
    // the order of two `until` calls does not matter. Without a fitting frame it goes on waiting.
    for (let count = 1; ; count += 1) {
      const frame = (await socket.received(count))[count - 1]
      if (frame && fits(frame)) return frame
    }
  }
  return { ...socket, until }
}

/**
 * The key has a default, so two calls with the same message make the same command; a test that
 * needs a separate turn has to pass its own key.
 */
const ask = (message: string, key = 'key') => ({
  type: 'start_turn',
  rule_confirmation_supported: true,
  request_id: 'turn',
  idempotency_key: key,
  message,
  conversation: { project_id: null, scoped_loomwell_path: null, approve_mode: 'manual' },
})
const ended = (frame: Frame) =>
  frame['event_type'] === 'done' || frame['event_type'] === 'cancelled'
/**
 * Drops what stands outside the numbering: live deltas carry -1, and an acknowledgement has no
 * number and becomes `NaN`, which also fails the comparison.
 */
const numbers = (frames: Frame[]) =>
  frames.map((frame) => Number(frame['conversation_seq'])).filter((seq) => seq > 0)
const answerOf = (frames: Frame[]) =>
  frames
    .filter((frame) => frame['event_type'] === 'answer_delta')
    .map(({ payload }) => (payload as { delta: string }).delta)
    .join('')

test('a turn tells its events without gaps and is stored before it ends', async () => {
  const socket = await connect()
  socket.send(ask('Where does the launch stand?'))
  const done = await socket.until(ended)
  const seen = numbers(socket.frames)
  // The numbers must be exactly 1, 2, 3 and so on, in order of arrival, so a lost, doubled or
  // swapped event fails here.
  expect(seen).toEqual(seen.map((_, index) => index + 1))

  const maria = caller(deployment, 'maria')
  const { body } = await maria<{ messages: Frame[]; active_turn: unknown }>(
    'GET',
    `/chat-conversations/${String(done['conversation_id'])}`,
  )
  const answer = body.messages.at(-1)
  expect(done['payload']).toEqual({ status: 'succeeded', assistant_message_id: answer?.['id'] })
  // Contained, not equal: text written before an `attempt_reset` would still be among the deltas.
  expect(answerOf(socket.frames)).toContain(String(answer?.['content']))
  expect(body.active_turn).toBeNull()
})

test('whoever comes back hears the rest once more, and the text from its beginning', async () => {
  const first = await connect()
  first.send(ask('A long guide'))
  // Ignores the frame it is given and measures all text so far, so that the second socket joins in
  // the middle of the answer.
  await first.until(() => answerOf(first.frames).length > 2000)
  const ack = await first.until((frame) => frame['request_id'] === 'turn')

  const second = await connect()
  // From 0, every numbered event is replayed, and the unfinished text comes as one delta with
  // offset 0. The two sockets therefore get different pieces, but joined they must read the same.
  second.send({
    type: 'subscribe_conversation',
    request_id: 'again',
    conversation_id: ack['conversation_id'],
    after_conversation_seq: 0,
  })
  await second.until(ended)
  await first.until(ended)
  expect(answerOf(second.frames)).toBe(answerOf(first.frames))
})

test('a message that is sent twice is answered once', async () => {
  const first = await connect()
  first.send(ask('help'))
  const admitted = await first.until((frame) => frame['request_id'] === 'turn')
  const second = await connect()
  second.send(ask('help'))
  // Equal as a whole, ids included: the repeated key leads to the turn already admitted, and the
  // second socket can follow it to its end.
  expect(await second.until((frame) => frame['request_id'] === 'turn')).toEqual(admitted)
  await second.until(ended)
})

test('a turn waits for approval, can be steered, and stops on request', async () => {
  const socket = await connect()
  socket.send(ask('Ask for permission first'))
  const { conversation_id, turn_id } = await socket.until((frame) => frame['request_id'] === 'turn')
  const turn = { conversation_id, turn_id }
  // The turn is now held by an open approval, so the steering and the cancelling below meet it
  // while it waits.
  await socket.until((frame) => frame['event_type'] === 'approval_requested')
  const steer = {
    type: 'steer_turn',
    idempotency_key: 'steer',
    message: 'Briefly',
    attachments: [],
  }
  socket.send({ ...steer, ...turn, request_id: 'steer' })
  expect(await socket.until((frame) => frame['request_id'] === 'steer')).toMatchObject({
    ...turn,
    disposition: 'steer',
  })
  socket.send({ type: 'cancel_turn', ...turn, reason: 'user_requested', request_id: 'cancel' })
  expect(await socket.until(ended)).toMatchObject({ event_type: 'cancelled' })
  const maria = caller(deployment, 'maria')
  const approvals = `/chat-conversations/${String(conversation_id)}/approve-status`
  // Cancelling must also clear the proposal that nobody decided.
  expect((await maria('GET', approvals)).body).toMatchObject({ pending_human_proposals: [] })
  // A new idempotency key, so that this is a new command and not a repeat of the accepted one.
  socket.send({ ...steer, ...turn, idempotency_key: 'late', request_id: 'late' })
  expect(await socket.until((frame) => frame['request_id'] === 'late')).toMatchObject({
    type: 'error',
    code: 'turn_not_running',
  })
})

test('a frame that breaks the contract ends the connection', async () => {
  const socket = await connect()
  socket.send({ ...ask('Hello'), colour: 'red' })
  // 1008 is the WebSocket close code for a policy violation.
  expect(await socket.closed).toBe(1008)
})
