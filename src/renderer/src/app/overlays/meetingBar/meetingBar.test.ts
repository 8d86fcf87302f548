/*
 * Checks the texts for elapsed time at their boundaries, and the meter's way from a sound level to
 * bar heights and back to rest.
 */
import { expect, it } from 'vitest'
import { formatElapsed } from './elapsedTime'
import { barHeights, follow, loudnessOf, SILENT_METER } from './meter'

it.each([
  [-5, '0m\n0s', '0 minutes, 0 seconds'],
  [59_999, '0m\n59s', '0 minutes, 59 seconds'],
  [61_000, '1m\n1s', '1 minute, 1 second'],
  [3_725_000, '1h\n2m', '1 hour, 2 minutes, 5 seconds'],
])('shows and says how long it has been: %s ms', (ms, shown, words) => {
  expect(formatElapsed(ms)).toEqual({ shown, spoken: `Recording elapsed time: ${words}` })
})

// 0.005623 is about -45 dB, halfway from -65 to -25. Three frames of rise reach 1 - 0.4 ** 3 =
// 0.936; sixty of fall leave less than 0.001, which `follow` turns into 0.
it('moves with a voice and comes to rest after it', () => {
  expect(loudnessOf(0.005623)).toBeCloseTo(0.5, 2)
  expect(Math.max(...barHeights(1, 400))).toBeLessThanOrEqual(24)
  let loudness = follow(0, 1, 3)
  expect(loudness).toBeGreaterThan(0.9)
  for (let step = 0; step < 20; step += 1) loudness = follow(loudness, 0, 3)
  expect(barHeights(loudness, 400)).toEqual(SILENT_METER)
})
