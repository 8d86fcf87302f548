import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it, onTestFinished } from 'vitest'
import { SAMPLES_PER_MS } from '../audio/pcm'
import { createSoundFiles } from './soundFiles'

it('puts silence where sound is missing, and none into words that only come late', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'sound-'))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  const clock = createTestClock()
  const files = createSoundFiles(dir, clock)
  onTestFinished(files.close)
  /** Returns how much silence, in milliseconds, was put before it. */
  const hear = (ms: number, loudness = 1) => {
    const written = files.append('me', new Int16Array(ms * SAMPLES_PER_MS).fill(loudness))
    return written.indexOf(loudness) / SAMPLES_PER_MS
  }
  hear(0)
  await clock.advance(900)
  expect([hear(100), hear(400), hear(400)]).toEqual([0, 0, 0])

  await clock.advance(800)
  const silence: [heard: number, ms: number][] = []
  // Somebody speaks for two seconds, and then makes a pause.
  for (let heard = 0; heard < 25; heard += 1) {
    silence.push([heard, hear(100, heard < 20 ? 9000 : 1)])
    await clock.advance(100)
  }
  expect(silence.filter(([, ms]) => ms > 0)).toEqual([[23, 700]])

  // The machine stood still for a while, and the sound of that time comes after it.
  await clock.advance(5000)
  const before = files.keepUp('me')
  hear(5000)
  await clock.advance(1000)
  expect([before, files.keepUp('me')]).toEqual([null, null])
  const silences = []
  for (let second = 0; second < 4; second += 1) {
    await clock.advance(1000)
    silences.push(files.keepUp('me')?.length)
  }
  expect(silences).toEqual([undefined, undefined, expect.any(Number), undefined])
})
