/*
 * Checks the turn reducer without sockets, timers or a server. A test feeds inputs to a small
 * harness, which keeps the state between steps, moves the clock by hand and records every call
 * that the effects make on the runner or the callbacks. The expectations are then about those
 * calls, often just the last one, because a step puts its decisive call at the end. Conversation
 * C, turn T and the two request ids are shared by all tests, and the acknowledgements must carry
 * the same ids to be recognised.
 */
import { expect, it } from 'vitest'
import type { ChatStreamCallbacks } from '../callbacks'
import type { ChatStreamEvent } from '../events'
import { storedConversation } from '../testing/followedTurn'
import { advanceTurn } from './reducer'
import { initialTurnState, type TurnInput } from './state'
import type { TurnRunner } from './step'

const setup = { requestId: 'turn-request', originalConversationId: 'C' }
const receive = (event: ChatStreamEvent): TurnInput => ({ type: 'received', event })
const opened: TurnInput = { type: 'opened', authenticationRequestId: 'authentication' }
/**
 * WebSocket code 1006 stands for a connection that broke without a closing handshake.
 */
const lost: TurnInput = { type: 'closed', code: 1006 }
const authenticated = receive({
  type: 'ack',
  request_id: 'authentication',
  capabilities: { hollin_owned_chat_recovery: 1 },
})
const acknowledged = receive({
  type: 'ack',
  request_id: setup.requestId,
  conversation_id: 'C',
  turn_id: 'T',
})
/**
 * The order matters: the connection opens, the token is accepted, then the turn command is
 * acknowledged, which names turn T.
 */
const HANDSHAKE = [{ type: 'begun' }, opened, authenticated, acknowledged] satisfies TurnInput[]

/** A turn of conversation C that takes inputs one by one and tells what each of them sets off. */
function turnStream() {
  let state = initialTurnState('C')
  let now = 0
  function take(...inputs: TurnInput[]): unknown[][] {
    const done: unknown[][] = []
    // Stands in for both the runner and the callbacks: reading a property yields a function that
    // notes its name and arguments. Optional callbacks therefore seem to be present, and calls to
    // either side land in one list in their true order.
    const record = new Proxy(
      {},
      {
        get:
          (_, name) =>
          (...args: unknown[]) =>
            void done.push([name, ...args]),
      },
    )
    // Each input is decided on the state that the one before it left, and its effects run before
    // the next input.
    for (const input of inputs) {
      const next = advanceTurn(state, input, setup, now)
      state = next.state
      for (const effect of next.effects) effect(record as TurnRunner, record as ChatStreamCallbacks)
    }
    return done
  }
  return { take, pass: (ms: number) => void (now += ms), state: () => state }
}

const named = (done: unknown[][], name: string) =>
  done.filter((call) => call[0] === name).map((call) => call.slice(1))

it.each([
  ['ended', storedConversation(false), ['resolve', storedConversation(false)]],
  ['runs', storedConversation(true), ['reject', { conversationId: 'C', turnId: 'T' }]],
  ['is unreadable', null, ['reject', { message: 'Connection lost. Please try again.' }]],
])(
  'looks once more after 600 s without a connection: the turn %s',
  (_how, conversation, result) => {
    const { take, pass } = turnStream()
    take(...HANDSHAKE)
    const waits: unknown[] = []
    let done = take(lost)
    // Each round lets the announced wait pass, starts the due connection and loses it again, until
    // a loss announces no further wait.
    while (named(done, 'waitToReconnect').length > 0) {
      const [wait] = named(done, 'waitToReconnect')[0] ?? []
      waits.push(wait)
      pass(Number(wait))
      done = take({ type: 'reconnect-due' }, lost)
    }
    expect(waits.slice(0, 5)).toEqual([5000, 10_000, 20_000, 30_000, 30_000])
    // The waits add up to 5 + 10 + 20 + 19 × 30 = 605 s. After 21 of them only 575 s have passed,
    // so one more attempt is still made.
    expect(waits).toHaveLength(22)
    expect(done.at(-1)).toEqual(['read', 'giving-up', { conversationId: 'C', turnId: 'T' }])
    // While the last look is under way, another lost connection must not start the waiting over.
    expect(take(lost)).not.toContainEqual(['waitToReconnect', expect.anything()])
    const read = { type: 'read', purpose: 'giving-up', turnId: 'T', conversation } as const
    expect(take(read).at(-1)).toMatchObject(result)
  },
)

it('compares with the stored turn ever more rarely until it moves on', () => {
  const { take } = turnStream()
  take(...HANDSHAKE)
  const syncRequired = receive({
    type: 'sync_required',
    channel: 'chat',
    conversation_id: 'C',
    turn_id: 'T',
  })
  const look = (status: string) => {
    // Two requests in a row yield a single wait, because the second finds a resync already
    // pending.
    const wait = named(take(syncRequired, syncRequired), 'wait')
    const active_turn = { turn_id: 'T', status, resume_from_seq: 7 }
    const conversation = storedConversation(true, { active_turn })
    const done = take(
      { type: 'due', timer: 'resync' },
      { type: 'read', purpose: 'resync', turnId: 'T', conversation },
    )
    // The stored turn still runs, so the look ends with a request to have the events sent again.
    expect(named(done, 'send')).toMatchObject([[{ type: 'subscribe_conversation' }]])
    return wait
  }
  const waits = [
    'running',
    'running',
    'running',
    'running',
    'running',
    'running',
    'waiting',
    'waiting',
  ]
  // The wait is set before the look that follows it. The seventh look is the first to see the
  // status waiting, so its own wait is still 30 s. It then resets the count to 0 and adds 1, which
  // gives the eighth look 5 s.
  expect(waits.map(look)).toEqual(
    [0, 5000, 10_000, 20_000, 30_000, 30_000, 30_000, 5000].map((ms) => [['resync', ms]]),
  )
})

const refusal = receive({ type: 'error', request_id: 'authentication', message: 'Token expired.' })
const tokenReplaced = (replaced: boolean): TurnInput => ({
  type: 'token-replaced',
  replaced,
  message: 'Token expired.',
})
const unavailable = receive({ type: 'error', code: 'hollin_unavailable' })

// Each row gives the inputs so far, the input under test and the last call expected. A refused
// token ends the turn only while the message cannot have been sent; later refusals lead to another
// connection. Those rows expect 10 s rather than 5 s because the lost connection before them used
// up the first wait. A new token is tried at once, but only one time in a row: a second refusal on
// that connection rejects, whereas a connection made after a wait may replace its token again.
it.each<[string, TurnInput[], TurnInput, unknown[]]>([
  [
    'a token that is refused',
    [{ type: 'begun' }, opened],
    refusal,
    ['replaceToken', 'Token expired.'],
  ],
  [
    'a token that cannot be replaced',
    [{ type: 'begun' }, opened, refusal],
    tokenReplaced(false),
    ['reject', { message: 'Token expired.' }],
  ],
  [
    'a new token',
    [{ type: 'begun' }, opened, refusal],
    tokenReplaced(true),
    ['wait', 'handshake', 10_000],
  ],
  [
    'a new token that is refused as well',
    [{ type: 'begun' }, opened, refusal, tokenReplaced(true), opened, refusal],
    tokenReplaced(true),
    ['reject', { message: 'Token expired.' }],
  ],
  [
    'a second token that ran out before it was tried',
    [
      { type: 'begun' },
      opened,
      refusal,
      tokenReplaced(true),
      lost,
      { type: 'reconnect-due' },
      opened,
      refusal,
    ],
    tokenReplaced(true),
    ['wait', 'handshake', 10_000],
  ],
  [
    'a refusal while the turn runs',
    [...HANDSHAKE, lost, { type: 'reconnect-due' }, opened, refusal],
    tokenReplaced(false),
    ['waitToReconnect', 10_000],
  ],
  [
    'a refusal after the message may have arrived',
    [{ type: 'begun' }, opened, authenticated, lost, { type: 'reconnect-due' }, opened, refusal],
    tokenReplaced(false),
    ['waitToReconnect', 10_000],
  ],
  ['a server that is briefly away', HANDSHAKE, unavailable, ['waitToReconnect', 5000]],
  [
    'a handshake that takes too long',
    [{ type: 'begun' }, opened, authenticated],
    { type: 'due', timer: 'handshake' },
    ['waitToReconnect', 5000],
  ],
  [
    'an answer to nobody',
    HANDSHAKE,
    receive({ type: 'ack', request_id: 'unknown', turn_id: 'U' }),
    ['wait', 'quiet', 45_000],
  ],
])('handles %s', (_what, before, input, last) => {
  const { take, state } = turnStream()
  const done = [...take(...before), ...take(input)]
  expect(done.at(-1)).toMatchObject(last)
  // Matters for the last row, where an acknowledgement with an unknown request id names turn U;
  // the followed turn must not change to it.
  expect(state().protocolState.activeTurnId).not.toBe('U')
})

it('settles once, whatever comes after the last event', () => {
  const { take } = turnStream()
  const end = (conversation_seq: number): TurnInput =>
    receive({
      type: 'done',
      status: 'succeeded',
      event_id: 'e',
      conversation_id: 'C',
      turn_id: 'T',
      conversation_seq,
      turn_seq: conversation_seq,
      delivery: 'live',
    })
  // After the first end, the second one, the lost connection and the late watchdog read must all
  // change nothing, although that read shows a conversation that has ended.
  const done = take(...HANDSHAKE, end(1), end(2), lost, {
    type: 'read',
    purpose: 'watchdog',
    turnId: 'T',
    conversation: storedConversation(false),
  })
  expect(named(done, 'onTerminal')).toEqual([['fetch', 'succeeded', null]])
  expect([named(done, 'hydrate').length, named(done, 'resolve').length]).toEqual([1, 0])
  // The turn is finished but not settled until its conversation is in hand, so a stop still gets
  // through and rejects.
  expect(take({ type: 'aborted' }).at(-1)).toMatchObject(['reject', { name: 'AbortError' }])
  const turn = {
    conversationId: 'C',
    turnId: 'T',
    terminalStatus: 'succeeded',
    assistantMessageId: null,
  }
  // The stop has settled the turn, so a conversation that arrives afterwards has no effects at
  // all.
  expect(take({ type: 'hydrated', turn, conversation: storedConversation(false) })).toEqual([])
})

const eventOfTurn = (seq: number, more: ChatStreamEvent = {}): ChatStreamEvent => ({
  type: 'answer_delta',
  delta: `${seq}`,
  event_id: `e${seq}`,
  conversation_id: 'C',
  turn_id: 'T',
  conversation_seq: seq,
  turn_seq: seq,
  delivery: 'live',
  ...more,
})

it('loses nothing when live events overtake a slow replay', () => {
  const { take } = turnStream()
  const done = take(...HANDSHAKE, receive(eventOfTurn(1)))
  // Event 2 is missing, so none of these events can be applied yet. The acknowledgement after each
  // one marks the requested replay as answered; otherwise the clock, which stands still here,
  // would make it look under way for ever.
  for (const seq of [3, 4, 5, 6]) done.push(...take(receive(eventOfTurn(seq)), acknowledged))
  const replay = [2, 3, 4, 5, 6].map((seq) => receive(eventOfTurn(seq, { delivery: 'replay' })))
  done.push(...take(...replay))
  expect(named(done, 'onDelta').map(([delta]) => delta)).toEqual(['1', '2', '3', '4', '5', '6'])
  // Events 3 and 4 each ask for a replay. After two without progress, events 5 and 6 ask for none.
  expect(named(done, 'send')).toHaveLength(2)
})

it('forgets an error once the answer goes on', () => {
  const { take } = turnStream()
  // Had the error been kept, the lost connection would have ended the turn instead of leading to a
  // new attempt.
  const error = receive(eventOfTurn(1, { type: 'error', message: 'The tool broke.' }))
  const preview = { preview_id: 'P', preview_offset: 0, preview_after_seq: 1 }
  const live = receive(eventOfTurn(-1, { delta: 'On', ...preview }))
  expect(take(...HANDSHAKE, error, live, lost).at(-1)).toEqual(['waitToReconnect', 5000])
})
