/*
 * Checks that a steady capture records again when its source reports a loss before the first
 * capture call has returned.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, it, vi } from 'vitest'
import type { CaptureListener } from './audioSource'
import { createSteadyCapture } from './steadyCapture'

it('comes back when the sound ended before it was known to have begun', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const clock = createTestClock()
  const capture = vi.fn(async (_: unknown, listener: CaptureListener) => {
    // The call under way is counted already, so just the first one loses its sound.
    if (capture.mock.calls.length === 1) listener.onLost('unplugged')
    return { stop: async () => {} }
  })
  const steady = createSteadyCapture({
    audio: { capture, devices: async () => [], watchUse: () => () => {} },
    clock,
    source: () => 'system',
    onPcm: () => {},
    notes: { built: () => 'built', failed: 'failed', lost: 'lost' },
  })
  await steady.start()
  // The new attempt is due after 0 ms on the test clock.
  await clock.advance(0)
  await vi.waitFor(() => expect(capture).toHaveBeenCalledTimes(2))
  await steady.stop()
})
