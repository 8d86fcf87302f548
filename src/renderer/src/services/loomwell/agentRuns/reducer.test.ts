/*
 * Tells the reducer short stories and compares what it asks for after each input. Samples go
 * through the same parsers as wire data, then through `reduceWireInput` with the state carried
 * from one input to the next, and `words` shortens the actions to text. The last test joins two
 * connections and two runs in one story. Expected texts in the table line up with the inputs by
 * position, so a new input needs its own text.
 */
import { expect, it } from 'vitest'
import type { JsonRecord } from '@shared/json/records'
import { parseWireRestPage } from './events'
import {
  ack,
  gap,
  live,
  OTHER_RUN,
  page,
  replayed,
  run,
  runError,
  RUN,
  status,
  statusEnd,
  streamEnd,
  uuid,
} from './testing/sampleRuns'
import { parseWireFrame } from './frames'
import { reduceWireInput, type AgentRunWireAction, type AgentRunWireInput } from './reducer'
import { newWireState } from './wireState'

/**
 * The parsers decide whether a sample is a frame or a page. One that is neither throws, so a
 * mistyped sample cannot pass for a quiet step.
 */
function input(value: JsonRecord): AgentRunWireInput {
  const frame = parseWireFrame(value)
  if (frame) return { kind: 'frame', value: frame }
  const restPage = parseWireRestPage(value)
  if (restPage) return { kind: 'rest_page', value: restPage }
  throw new Error(`Unsound fixture: ${JSON.stringify(value)}`)
}

/** An action in a few words, so that a whole story reads as one line. */
function words(action: AgentRunWireAction): string {
  switch (action.type) {
    case 'apply_run':
      // The usual run goes by its bare number, so '1, 2' are its events 1 and 2, while event 1 of
      // the second run reads 'other 1'.
      return `${action.event.run_id === RUN ? '' : 'other '}${action.event.event_seq}`
    case 'apply_status':
      return `status ${action.status_seq}`
    case 'fetch_rest':
      return `fetch ${action.after_seq}–${action.high_water}`
    case 'close':
      return `close ${action.code}`
    default:
      return action.type
  }
}

/** What the reducer asks for after each input of a story. */
function follow(...story: JsonRecord[]): string[] {
  let state = newWireState
  return story.map((value) => {
    const step = reduceWireInput(state, input(value))
    state = step.state
    return step.actions.map(words).join(', ')
  })
}

const to4 = page(0, 4)
/**
 * The reconnection comes first and 1013 goes with it; giving up shows as 'close 1011' alone.
 */
const RESYNC = 'reconnect_run, close 1013'
const RESTART = 'reconnect_status, close 1013'
const changed = { data: { delta: 'changed', output_seq: 5 } }
/**
 * 10:00 at +01:00 is 09:00 UTC. Frames get canonical timestamps when parsed, so another spelling
 * of the same moment still counts as the known event.
 */
const sameMoment = { created_at: '2026-01-05T10:00:00+01:00' }
const other = { run_id: OTHER_RUN }
const snapshot = {
  v: 1,
  type: 'agent_run_snapshot',
  run_id: RUN,
  after_seq: 0,
  replay_high_water: 0,
  run: run(),
}
/**
 * Stands for a new connection. It begins new replays but keeps the count of resyncs, which the
 * stories about giving up depend on.
 */
const acknowledged = ack(uuid(4), [])

it.each<[string, JsonRecord[], string[]]>([
  ['applies a replay in order', [replayed(1, 2), replayed(2, 2), streamEnd(2)], ['1', '2', 'none']],
  ['drops an event it knows', [replayed(1, 1), replayed(1, 1, sameMoment)], ['1', 'none']],
  [
    'refuses a known number with other content',
    [page(0, 2), streamEnd(2), live(2, changed)],
    ['1, 2', 'none', RESYNC],
  ],
  ['waits for the end of the replay', [live(1)], [RESYNC]],
  ['keeps to one replay', [replayed(1, 2), replayed(2, 3)], ['1', RESYNC]],
  ['takes no replay after its end', [streamEnd(0), replayed(1, 1)], ['none', RESYNC]],
  [
    'fills a gap by reading it',
    [to4, ack(uuid(4), [[RUN, 4, 9]]), replayed(7, 9), page(4, 9), streamEnd(9)],
    ['1, 2, 3, 4', 'none', 'fetch 4–9', '5, 6, 7, 8, 9', 'none'],
  ],
  [
    'fills a live gap by reading up to the event that showed it',
    [streamEnd(0), live(3), page(0, 3), live(4)],
    ['none', 'fetch 0–3', '1, 2, 3', '4'],
  ],
  [
    'releases what waited once its turn has come',
    [replayed(3, 9), replayed(2, 9), replayed(1, 9)],
    ['fetch 0–9', 'fetch 0–9', '1, 2, 3'],
  ],
  [
    'reads a long history page by page',
    [page(0, 2, 3), page(2, 3), page(3, 3)],
    ['1, 2, fetch 2–3', '3', 'none'],
  ],
  ['refuses a page that comes too late', [replayed(1, 4), page(0, 4)], ['1', RESYNC]],
  [
    'reads what the deployment skipped',
    [gap(), page(0, 9)],
    ['fetch 0–9', '1, 2, 3, 4, 5, 6, 7, 8, 9'],
  ],
  [
    'starts over when the deployment knows less than it does',
    [to4, gap({ reason: 'cursor_ahead', replay_high_water: 4, expected_seq: 5, received_seq: 5 })],
    ['1, 2, 3, 4', RESYNC],
  ],
  ['misses no event at the end of a replay', [replayed(1, 1), streamEnd(2)], ['1', RESYNC]],
  [
    'gives a run up at its second resync',
    [live(1), acknowledged, live(1)],
    [RESYNC, 'none', 'close 1011'],
  ],
  [
    'may resync again after a completed replay',
    [live(1), acknowledged, replayed(1, 1), streamEnd(1), live(1, changed)],
    [RESYNC, 'none', '1', 'none', RESYNC],
  ],
  [
    'compares a replay from the start with what it knows',
    [to4, live(9), acknowledged, replayed(1, 5), replayed(4, 5), replayed(5, 5), streamEnd(5)],
    ['1, 2, 3, 4', RESYNC, 'none', 'none', 'none', '5', 'none'],
  ],
  ['gives up at any error', [runError({ code: 'not_found', run_id: RUN })], ['close 1011']],
  ['leaves snapshots to the list of runs', [snapshot], ['none']],
  [
    'applies the status feed in order',
    [status(1, 2), status(2, 2), statusEnd(2), status(3), status(3)],
    ['status 1', 'status 2', 'none', 'status 3', 'none'],
  ],
  ['starts the status feed over at a gap', [statusEnd(0), status(2)], ['none', RESTART]],
  ['takes no live status before the replay', [status(1)], [RESTART]],
  [
    'gives the status feed up at its second restart',
    [status(1), acknowledged, statusEnd(3)],
    [RESTART, 'none', 'close 1011'],
  ],
])('%s', (_, story, expected) => {
  expect(follow(...story)).toEqual(expected)
})

it('goes on after a reconnection, whose replays have windows of their own', () => {
  // Leaves both runs at event 2 with their replays ended, and the status feed at 0.
  const firstConnection = [
    acknowledged,
    replayed(1, 1),
    streamEnd(1),
    replayed(1, 1, other),
    streamEnd(1, other),
    statusEnd(0),
    live(2),
    live(2, other),
  ]
  // The windows are now 4 and 3 where they were 1 and 1. Without the acknowledgement the first
  // replayed event would be refused, as the replays had ended.
  const secondConnection = [
    acknowledged,
    replayed(3, 4),
    replayed(4, 4),
    streamEnd(4),
    replayed(3, 3, other),
    streamEnd(3, other),
    status(1, 1),
    statusEnd(1),
    live(5),
  ]
  const actions = follow(...firstConnection, ...secondConnection)
  // For the usual run, 2 came live, 3 and 4 by replay and 5 live again: no repetition and no hole
  // across the connections.
  expect(actions.filter((action) => action !== 'none').join(' ')).toBe(
    '1 other 1 2 other 2 3 4 other 3 status 1 5',
  )
})
