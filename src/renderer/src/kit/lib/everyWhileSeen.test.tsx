/*
 * The timer goes on while the page is hidden, but its ticks call nothing; becoming visible calls
 * at once, and stopping ends both.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, it, vi } from 'vitest'
import { everyWhileSeen } from './everyWhileSeen'

it('rests while nobody sees the page, and runs as soon as they come back', async () => {
  const clock = createTestClock()
  const run = vi.fn()
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const turn = () => document.dispatchEvent(new Event('visibilitychange'))
  const stop = everyWhileSeen(clock, 1000, run)
  turn()
  await clock.advance(5000)
  expect(run).not.toHaveBeenCalled()
  hidden.mockReturnValue(false)
  turn()
  expect(run).toHaveBeenCalledTimes(1)
  await clock.advance(2000)
  // One call came from the return to the page, two from the ticks in these 2000 ms.
  expect(run).toHaveBeenCalledTimes(3)
  stop()
  turn()
  await clock.advance(2000)
  expect(run).toHaveBeenCalledTimes(3)
})
