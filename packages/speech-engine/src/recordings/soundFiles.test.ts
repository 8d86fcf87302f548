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
  const hear = (ms: number) => {
    const written = files.append('me', new Int16Array(ms * SAMPLES_PER_MS).fill(1))
    return written.indexOf(1) / SAMPLES_PER_MS
  }
  hear(0)
  await clock.advance(900)
  expect([hear(100), hear(400), hear(400)]).toEqual([0, 0, 0])

  await clock.advance(800)
  const silence = []
  for (let heard = 0; heard < 15; heard += 1) {
    silence.push(hear(100))
    await clock.advance(100)
  }
  expect(silence.filter((ms) => ms > 0)).toEqual([700])

  // The machine stood still for a while, and the sound of that time comes after it.
  await clock.advance(5000)
  const before = files.keepUp('me')
  hear(5000)
  await clock.advance(1000)
  expect([before, files.keepUp('me')]).toEqual([null, null])
  await clock.advance(1000)
  files.keepUp('me')
  await clock.advance(1000)
  expect(files.keepUp('me')?.length).toBeGreaterThan(1500 * SAMPLES_PER_MS)
})
