/*
 * Tests how reads of a turn's work are shared, repeated and ended, with a scripted client and a
 * clock that moves only when told to. Each test queues answers, follows one or more turns and then
 * compares the texts shown and the cursors asked for.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, test } from 'vitest'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import { createTurnWorkReader } from './createTurnWorkReader'

const turn = (status: string, latest_work_sequence = 1) => ({
  presentation_id: 'p',
  conversation_id: 'c',
  generation_id: 'g',
  status,
  latest_work_sequence,
})
/**
 * The sequence is the length of the text, so "a" comes before "bb" when the pages are joined.
 */
const page = (text: string, next_cursor: string | null = null) => ({
  presentation_id: 'p',
  items: [{ id: text, work_sequence: text.length, kind: 'assistant_text', text }],
  high_water: 9,
  has_more: next_cursor !== null,
  next_cursor,
})
const never = new AbortController().signal

/** Each answer is given once; an error is thrown. */
function readerOf(...answers: (ReturnType<typeof page> | Error)[]) {
  const asked: (string | null | undefined)[] = []
  const clock = createTestClock()
  const reader = createTurnWorkReader({
    clock,
    signal: never,
    client: {
      async getTurnWorkHistory(_conversation, _presentation, request) {
        // Noted before the answer is taken, so a request that fails is counted as well.
        asked.push(request?.cursor)
        const answer = answers.shift()
        if (!answer || answer instanceof Error) throw answer ?? new InvalidAnswerError('no more')
        return answer
      },
    },
  })
  const shown: string[] = []
  const follow = (record: ReturnType<typeof turn>, signal = never) =>
    reader.follow(record, (work) => shown.push(work.map(({ text }) => text).join()), signal)
  return { reader, clock, asked, shown, follow }
}

test('the work of a finished turn is read once for all who show it, also over a gap in the network', async () => {
  const { reader, clock, asked, shown, follow } = readerOf(
    page('a', 'more'),
    new TypeError('Failed to fetch'),
    page('bb'),
  )
  // Both calls begin before the read has ended, so the second gets the promise that the first has
  // stored.
  const reads = Promise.all([follow(turn('succeeded')), follow(turn('succeeded'))])
  await clock.advance(5000)
  await reads
  await follow(turn('succeeded'))
  expect(shown).toEqual(['a,bb', 'a,bb', 'a,bb'])
  // The failed request for "more" is repeated with the same cursor; the first page isn't fetched
  // again, and the third follower causes no request at all.
  expect(asked).toEqual([null, 'more', 'more'])
  expect(reader.known(turn('succeeded'))).toHaveLength(2)
  // The sequence is part of the key under which work is kept, so the same turn with a later
  // sequence counts as unread.
  expect(reader.known(turn('succeeded', 2))).toBeUndefined()
})

test('a refused read fails, and whoever comes next tries again', async () => {
  // More is promised without a cursor to fetch it by, which `readWork` refuses rather than return
  // half of the work.
  const broken = { ...page('a'), has_more: true }
  const { follow, shown } = readerOf(broken, page('a'))
  await expect(follow(turn('succeeded'))).rejects.toThrow('a part of the work')
  await follow(turn('succeeded'))
  expect(shown).toEqual(['a'])
})

test('a running turn is read again until nobody looks any more, also after a refusal', async () => {
  const broken = { ...page('b'), has_more: true }
  const { clock, asked, shown, follow } = readerOf(page('a'), broken, page('ccc'), page('dddd'))
  const looking = new AbortController()
  const followed = follow(turn('running'), looking.signal)
  // The wait is 750 ms after the answer "a" and 1500 ms after the refusal that follows, so the
  // third request is made once both have passed.
  await clock.advance(750)
  await clock.advance(1500)
  expect(shown).toEqual(['a', 'ccc'])
  looking.abort()
  await expect(followed).rejects.toThrow()
  await clock.advance(5000)
  // The abort ends the wait before a fourth request, so "dddd" stays unread.
  expect(asked).toHaveLength(3)
})
