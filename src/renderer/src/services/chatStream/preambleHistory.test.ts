/*
 * Checks which texts the history loader passes to its deliver callback, and when it passes none.
 * Each case builds a loader over scripted reads: the conversation read names the presentation and
 * its generation, and the queued pages then answer the turn work reads in order. The test calls
 * load with the meta of an event and looks at deliver, which gets the whole list once or is not
 * called. Session and clock are test doubles, so token renewal and the time limit are driven by
 * hand.
 */
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { expect, it, vi } from 'vitest'
import type { ChatStreamEventMeta } from './events'
import { createPreambleHistoryLoader } from './preambleHistory'
import type { ChatStreamReads, TurnWorkHistoryPage } from './reads'
import { storedConversation } from './testing/followedTurn'

const presentation = {
  presentation_id: 'P',
  chat_turn_id: 'T',
  conversation_id: 'C',
  generation_id: 'G',
}
/**
 * Agrees with `presentation` in its ids, so it passes the loader's filter up to the high water of
 * 9 unless `more` overrides a member.
 */
const preamble = (work_sequence: number, more = {}) => ({
  presentation_id: 'P',
  conversation_id: 'C',
  generation_id: 'G',
  kind: 'assistant_text',
  display_state: 'preamble',
  work_sequence,
  ...more,
})
const page = (items: unknown[], next_cursor: string | null = null): TurnWorkHistoryPage => ({
  presentation_id: 'P',
  items,
  high_water: 9,
  has_more: next_cursor !== null,
  next_cursor,
})
const meta: ChatStreamEventMeta = {
  eventId: 'e',
  conversationId: 'C',
  turnId: 'T',
  conversationSeq: 1,
  turnSeq: 1,
  delivery: 'live',
}

function loader(...pages: TurnWorkHistoryPage[]) {
  const session = testSession('https://team.example/v1')
  const clock = createTestClock()
  const turnWork = vi.fn<ChatStreamReads['turnWork']>()
  for (const each of pages) turnWork.mockResolvedValueOnce(each)
  const conversation = vi.fn<ChatStreamReads['conversation']>(() =>
    Promise.resolve(storedConversation(true, { turn_presentations: [presentation] })),
  )
  const deliver = vi.fn()
  const load = createPreambleHistoryLoader({
    session,
    signal: session.signal,
    clock,
    reads: { conversation, turnWork },
    isCurrent: () => true,
    deliver,
  })
  return { load, deliver, session, clock, conversation, turnWork }
}

it('delivers the confirmed texts of the current generation, page by page', async () => {
  // None of these may come out: 10 lies above the high water of 9, "old" is another generation,
  // the activity is no text of this presentation, and null is no record.
  const others = [preamble(10), preamble(2, { generation_id: 'old' }), { kind: 'activity' }, null]
  const { load, deliver, turnWork } = loader(
    page([preamble(1), ...others], 'next'),
    page([preamble(3)]),
  )
  await load(meta)
  expect(deliver).toHaveBeenCalledExactlyOnceWith([preamble(1), preamble(3)], meta)
  expect(turnWork.mock.calls.map(([, , { cursor }]) => cursor)).toEqual([null, 'next'])
})

it.each([
  ['a cursor comes twice', [page([], 'next'), page([], 'next')]],
  ['a cursor is missing', [{ ...page([]), has_more: true }]],
  ['the page is of another turn', [{ ...page([]), presentation_id: 'Q' }]],
])('delivers nothing when %s', async (_what, pages) => {
  const { load, deliver } = loader(...pages)
  await load(meta)
  expect(deliver).not.toHaveBeenCalled()
})

it('delivers only for the latest reset, and reads again when the token was renewed meanwhile', async () => {
  const { load, deliver, session, conversation } = loader(page([preamble(1)]))
  // This read never settles, so the first load can end only because the second one supersedes it.
  conversation.mockImplementationOnce(() => new Promise(() => undefined))
  const first = load(meta)
  conversation.mockImplementationOnce(() => {
    // The token changes while the read is under way, so its rejection does not count; the repeated
    // read gets the default answer of the mock.
    session.renewToken()
    return Promise.reject(new Error('unauthorized'))
  })
  const latest = { ...meta, conversationSeq: 2 }
  await Promise.all([first, load(latest)])
  expect(deliver).toHaveBeenCalledExactlyOnceWith([preamble(1)], latest)
})

it('gives up after 10 s', async () => {
  const { load, deliver, clock, conversation } = loader()
  conversation.mockReturnValueOnce(new Promise(() => undefined))
  const loading = load(meta)
  await clock.advance(10_000)
  await loading
  expect(deliver).not.toHaveBeenCalled()
})
