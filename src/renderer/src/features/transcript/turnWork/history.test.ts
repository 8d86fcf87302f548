/*
 * Feeds raw records in the shapes a deployment may send through the normalizers of a turn and its
 * work. The checks follow the data from lifecycle, duration and failure wording to single items,
 * merged lists, rounds and the final answer. `STARTED` and `answer` supply input that several
 * tests share.
 */
import { describe, expect, test } from 'vitest'
import { formatTurnDuration, turnDurationMs } from './duration'
import { publicFailureMessage } from './failure'
import { finalAnswerText, normalizeTurnPresentation } from './history'
import { normalizeItems, normalizeTurnWorkItem, workItemsByRound } from './items'
import { normalizeLifecycle } from './lifecycle'
import type { TurnWorkItem } from './records'

const STARTED = '2026-03-05T10:00:00Z'
const answer = (sequence: number, text: string, more = {}) => ({
  kind: 'answer',
  sequence,
  text,
  ...more,
})

describe('the record of a turn', () => {
  test('reads what deployments of any age call its state', () => {
    // `in-progress` and the empty string have no entry in the table, so both fall back to
    // `accepted`.
    expect(['Completed', 'canceled', 'ERROR', 'in-progress', ''].map(normalizeLifecycle)).toEqual([
      'succeeded',
      'stopped',
      'failed',
      'accepted',
      'accepted',
    ])
    // Negative counters are raised to 0, a duration given as a string is refused and not parsed,
    // and an absent classification stays null instead of becoming `pending`.
    expect(
      normalizeTurnPresentation({
        id: 'p1',
        latest_work_sequence: -1,
        last_round: -2,
        failure_kind: 'odd',
        active_duration_ms: '1500',
        final_answer_text: 'password: x',
      }),
    ).toMatchObject({
      latestWorkSequence: 0,
      lastRound: 0,
      failureKind: 'internal_error',
      activeDurationMs: null,
      finalAnswerText: 'password=[REDACTED]',
      finalAnswerClassification: null,
    })
  })
})

describe('how long a turn took', () => {
  // The clock stands 61 seconds after the start, which is what a running turn must show if it
  // reports no duration of its own.
  const now = Date.parse(STARTED) + 61_000
  const duration = (source: object) =>
    turnDurationMs(normalizeTurnPresentation({ id: 'p1', ...source }), now)
  // A reported duration wins over the clock, and an end before the start is held at 0. `done` is
  // no known lifecycle, so there the finish time alone ends the turn. The failed turn has no end
  // time and takes its start instead, which gives 0.
  test.each([
    [{ status: 'running', started_at: STARTED }, 61_000],
    [{ status: 'running', started_at: STARTED, active_duration_ms: 5 }, 5],
    [{ status: 'done', started_at: STARTED, finished_at: '2026-03-05T09:00:00Z' }, 0],
    [{ status: 'failed', started_at: STARTED }, 0],
    [{ status: 'running', started_at: 'earlier' }, null],
    [{ status: 'stopped' }, null],
  ])('%o', (source, expected) => expect(duration(source)).toBe(expected))

  // Smaller units are written even when they are zero, and a negative length reads as no time.
  test.each([
    [59_999, '59s'],
    [60_000, '1m 0s'],
    [3_600_000, '1h 0m 0s'],
    [3_723_999, '1h 2m 3s'],
    [-1, '0s'],
  ])('%d ms reads %s', (milliseconds, text) => expect(formatTurnDuration(milliseconds)).toBe(text))
})

test('a failure is told in words of our own', () => {
  expect(publicFailureMessage('TimeOut')).toBe(
    'The agent could not finish because the run timed out.',
  )
  expect(publicFailureMessage('rate_limited')).toBe(
    'The agent could not finish because the AI provider returned an error.',
  )
  // Free text, an inherited property name and no kind at all must end in the same general
  // sentence.
  for (const kind of ['Traceback (most recent call last)', 'constructor', undefined])
    expect(publicFailureMessage(kind)).toBe(
      'The agent could not finish because an internal error interrupted the run.',
    )
})

describe('one piece of work', () => {
  // Pairs raw input with the members that matter, or with null where the item must be dropped. A
  // blank answer is dropped but a blank piece of reasoning is kept, because it may be the space
  // between two words.
  test.each<[object, Partial<TurnWorkItem> | null]>([
    [answer(0, 'a'), null],
    [{ kind: 'answer', text: ' ' }, null],
    [{ kind: 'other', text: 'a' }, null],
    [{ kind: 'activity', message: ' ' }, null],
    [
      { kind: 'answer', text: ' a ' },
      { id: 'work-4', sequence: 4, attempt: 1, round: 0, text: ' a ', displayState: 'pending' },
    ],
    [
      { kind: 'final-answer', text: 'a', display_state: 'preamble' },
      { kind: 'assistant_text', displayState: 'final' },
    ],
    [
      { kind: 'answer', payload: { text: 'a', display_state: 'intro' } },
      { displayState: 'preamble' },
    ],
    [
      { kind: 'thinking', text: ' ' },
      { kind: 'reasoning_summary', text: ' ' },
    ],
    [
      { kind: 'steer', message: ' go on ' },
      { kind: 'steering', text: 'go on' },
    ],
    [
      {
        kind: 'retry_status',
        payload: { message: 'm', status: 'Waiting', retry_after_seconds: 86_401 },
      },
      { retryStatus: 'waiting', retryAfterSeconds: undefined },
    ],
    [
      {
        kind: 'tool',
        payload: { type: 'reasoning', message: 'm' },
        activity: { kind: 'skill', message: 'pdf' },
      },
      { activity: expect.objectContaining({ kind: 'skill', message: 'pdf' }) },
    ],
    [
      { kind: 'tool', payload: { type: 'file_change', path: 'a.md' } },
      { activity: undefined, fileChanges: [expect.objectContaining({ path: 'a.md' })] },
    ],
    [
      {
        kind: 'tool',
        payload: { type: 'tool_call', tool: 'readDocument', message: 'm', call_id: 'c1' },
      },
      { idempotencyKey: 'native-read:c1' },
    ],
    [{ kind: 'answer', text: 'a', created_at: STARTED }, { createdAtMs: Date.parse(STARTED) }],
  ])('%o', (value, expected) => {
    // The fallback 4 is what gives an item without id and sequence the id `work-4`.
    const item = normalizeTurnWorkItem(value, 4)
    if (!expected) return expect(item).toBeNull()
    // The item is spread under the expected members, so the check covers just those; an expected
    // undefined still fails if the item has a value there.
    expect(item).toEqual({ ...item, ...expected })
  })
})

test('work is listed in order, each piece once', () => {
  const read = (sequence: number, type: string, message: string) => ({
    kind: 'activity',
    sequence,
    payload: { type, tool: 'readDocument', call_id: 'c1', message },
  })
  // The input is out of order on purpose. Once sorted, `x` at 2 gives way to `x` at 9, and the
  // reads at 3, 4 and 5 fold into one row because they share call `c1`.
  const items = normalizeItems([
    answer(9, 'last', { id: 'x' }),
    read(3, 'tool_call', 'reading'),
    answer(2, 'replaced', { id: 'x' }),
    read(4, 'file_read', 'done'),
    read(5, 'tool_call', 'too late'),
    null,
  ])
  // The row of the read keeps the sequence and text of its first report.
  expect(items.map((item) => [item.sequence, item.text ?? item.activity?.message])).toEqual([
    [3, 'reading'],
    [9, 'last'],
  ])
  // The activity comes from the report at 4, which completed the read, so the one at 5 changes
  // nothing.
  expect(items[0]?.activity).toMatchObject({ kind: 'reading', message: 'done' })
})

test('reasoning is joined within one attempt and never begins with blanks', () => {
  const thought = (sequence: number, text: string, more = {}) => ({
    kind: 'thinking',
    sequence,
    text,
    ...more,
  })
  // The blank at 1 has no reasoning to extend and is dropped, while the blank at 3 becomes the
  // space in `The user`. Attempt 2 begins an item of its own.
  const rounds = workItemsByRound(
    normalizeItems([
      thought(1, ' ', { round: 1 }),
      thought(2, 'The', { round: 1 }),
      thought(3, ' ', { round: 1 }),
      thought(4, 'user', { round: 1 }),
      thought(5, 'Again', { round: 1, attempt: 2 }),
      answer(6, 'a', { round: 0 }),
    ]),
  )
  // Round 0 comes first although its item has the highest sequence.
  expect(rounds.map(({ round, items }) => [round, items.map((item) => item.text)])).toEqual([
    [0, ['a']],
    [1, ['The user', 'Again']],
  ])
})

test('the final answer is what the turn says it is', () => {
  const items = [
    answer(1, 'Let me see. ', { display_state: 'preamble' }),
    answer(2, 'Yes', { round: 1 }),
    answer(3, '!', { round: 1 }),
  ]
  const history = (presentation: object, list: object[] = items) =>
    finalAnswerText({
      presentation: normalizeTurnPresentation({ id: 'p1', ...presentation }),
      items: normalizeItems(list),
    })
  // Text on the presentation wins over all the items.
  expect(history({ final_answer_text: 'Told' })).toBe('Told')
  // Pieces marked final come next and push out the pending `Yes!`.
  expect(
    history({}, [
      ...items,
      answer(4, 'No', { display_state: 'final' }),
      answer(5, '.', { display_state: 'final' }),
    ]),
  ).toBe('No.')
  // With nothing marked final, the classification lets the last round stand as the answer, which
  // leaves out the preamble of round 0.
  expect(history({ final_answer_classification: 'final' })).toBe('Yes!')
  expect(history({})).toBeNull()
})
