/*
 * Checks which frames `parseWireFrame` admits and which subscriptions `serializeSubscribe` builds.
 * Many frame cases change a single detail of a sound sample, so that the verdict hangs on one
 * rule, such as a number against its window. The subscription cases stand on both sides of the
 * limit of 50.
 */
import { expect, it } from 'vitest'
import {
  ack,
  CONVERSATION,
  gap,
  live,
  OTHER_RUN,
  replayed,
  RUN,
  run,
  runError,
  status,
  statusEnd,
  streamEnd,
  uuid,
} from './testing/sampleRuns'
import { parseWireFrame } from './frames'
import { serializeSubscribe } from './subscribe'

/**
 * The window stays at 3, so a run that stands at 3 fits and one that stands at 2 does not.
 */
const snapshot = (eventSeq: number) => ({
  v: 1,
  type: 'agent_run_snapshot',
  run_id: RUN,
  after_seq: 0,
  replay_high_water: 3,
  run: run({ event_seq: eventSeq }),
})
/**
 * Sound as a run's resync; `changes` may break the rule that one scope names one id.
 */
const resync = (changes: object) => ({
  v: 1,
  type: 'agent_run_resync',
  scope: 'run',
  run_id: RUN,
  conversation_id: null,
  reason: 'queue_overflow',
  ...changes,
})

it.each([
  ['a live event', live(4), true],
  ['a live event with a window', { ...live(4), replay_high_water: 0 }, false],
  ['a replayed event', replayed(4, 4), true],
  ['a replayed event beyond its window', replayed(5, 4), false],
  ['an event of another run', { ...live(4), run_id: OTHER_RUN }, false],
  ['a snapshot at its window', snapshot(3), true],
  ['a snapshot elsewhere', snapshot(2), false],
  ['the end of a queued run’s replay', streamEnd(3, { status: 'queued' }), true],
  ['an end that calls a running run finished', streamEnd(3, { terminal: true }), false],
  ['an end away from its window', streamEnd(3, { last_seq: 2 }), false],
  ['a replayed status', status(1, 1), true],
  ['a replayed status beyond its window', status(2, 1), false],
  ['the end of the status replay', statusEnd(2), true],
  ['a gap', gap(), true],
  ['a gap without a gap', gap({ received_seq: 5 }), false],
  ['a cursor ahead', gap({ received_seq: 5, reason: 'cursor_ahead' }), true],
  ['a live gap beyond its window', gap({ phase: 'live', received_seq: 10 }), false],
  ['a resync of a run', resync({}), true],
  ['a resync of both', resync({ conversation_id: CONVERSATION }), false],
  ['an error', runError(), true],
  ['an error of a missing run', runError({ code: 'not_found', run_id: RUN }), true],
  ['another error of a run', runError({ run_id: RUN }), false],
  ['an acknowledgement', ack(uuid(4), [[RUN, 0, 2]]), true],
  [
    'a run acknowledged twice',
    ack(
      uuid(4),
      [RUN, RUN].map((id) => [id, 0, 2] as const),
    ),
    false,
  ],
  ['an owner’s acknowledgement of a conversation', ack(uuid(4), [], { mode: 'owner' }), false],
  ['another version', { ...live(4), v: 2 }, false],
  ['a version in a text', { ...live(4), v: '1' }, false],
  ['a traced frame', { ...live(4), trace: 'x' }, false],
  ['the client’s own frame', { v: 1, type: 'agent_run_subscribe' }, false],
  ['nothing', null, false],
])('judges %s', (_, value, sound) => {
  // An admitted frame must come back equal to what went in and a refused one as null, so a case
  // also fails if a member is dropped on the way.
  expect(parseWireFrame(value)).toEqual(sound ? value : null)
})

/**
 * No run gets an `after_seq` here, which leaves the default of 0 to the serializer.
 */
const subscribe = (...runIds: string[]) =>
  serializeSubscribe({
    request_id: uuid(4),
    mode: 'conversation',
    conversation_id: CONVERSATION,
    after_status_seq: 0,
    subscriptions: runIds.map((run_id) => ({ run_id })),
  })
const runIds = (count: number) => Array.from({ length: count }, (_, index) => `run ${index}`)

it('subscribes at most 50 different runs, from their start unless told otherwise', () => {
  // The 50th run is the last one allowed and shows the default cursor as well.
  expect(subscribe(...runIds(50)).subscriptions[49]).toEqual({ run_id: 'run 49', after_seq: 0 })
  expect(() => subscribe(...runIds(51))).toThrow('Invalid Agent Run subscriptions.')
  // Two runs are far below the limit, so it is the repetition that is refused.
  expect(() => subscribe('run 1', 'run 1')).toThrow('Invalid Agent Run subscriptions.')
})
