/*
 * Feeds createSpokenText whole seconds of made-up sound and gives it utterances that merely count
 * their samples. The text that comes back is therefore the length of each piece, which shows where
 * a speech was cut and that nothing was lost.
 */
import { expect, it } from 'vitest'
import { SAMPLE_RATE } from '../audio/pcm'
import { createSpokenText } from './spokenText'

/** A second of speech is a sound of ones, a second of silence one of zeros. */
const isSpeech = (frame: Int16Array) => frame[0] === 1
const second = (value: number) => new Int16Array(SAMPLE_RATE).fill(value)

function speak(...seconds: number[]) {
  const utterances: { length: number; isCancelled: boolean }[] = []
  const text = createSpokenText(() => {
    const own = { length: 0, isCancelled: false }
    utterances.push(own)
    const say = async () => `${own.length / SAMPLE_RATE}s`
    return {
      feed: (pcm) => void (own.length += pcm.length),
      partial: say,
      end: say,
      cancel: () => void (own.isCancelled = true),
    }
  }, isSpeech)
  for (const value of seconds) text.feed(second(value))
  return { text, utterances }
}
const times = (count: number, value: number) => Array.from({ length: count }, () => value)

it('cuts a long speech at a breath, and keeps every second of it', async () => {
  // The silent second ends at 15 s, past the 12 s mark, so the first cut falls there. The 30 s
  // after it hold no breath: the 25 s limit cuts them and leaves 5 s.
  const { text } = speak(...times(14, 1), 0, ...times(30, 1))
  expect(await text.partial()).toBe('15s 25s 5s')
  expect(await text.end()).toBe('15s 25s 5s')
})

it('makes no words out of silence', async () => {
  const { text, utterances } = speak(0, 0)
  expect(await text.end()).toBe('')
  expect(utterances).toEqual([{ length: 2 * SAMPLE_RATE, isCancelled: true }])
})
