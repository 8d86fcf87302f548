/*
 * Checks that a start without a model rejects with that reason, switches the microphone off again
 * and leaves the status idle.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, it, vi } from 'vitest'
import { createShortCapture } from './shortCapture'

it('lets nobody speak in vain when there is no model', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  let isMicrophoneOn = false
  const capture = createShortCapture({
    audio: {
      devices: async () => [],
      watchUse: () => () => {},
      async capture() {
        isMicrophoneOn = true
        return { stop: async () => void (isMicrophoneOn = false) }
      },
    },
    clock: createTestClock(),
    emit: () => {},
    microphone: () => null,
    // The microphone itself would start, so the refusal comes from here, and start has to end the
    // capture before it passes the error on.
    ensureModel: () => Promise.reject(new Error('There is no model.')),
    begin: () => ({ feed() {}, cancel() {}, partial: async () => '', end: async () => '' }),
    createDetector: () => () => true,
    isMeasured: () => false,
  })
  await expect(capture.start({})).rejects.toThrow('There is no model.')
  expect([isMicrophoneOn, capture.status()]).toEqual([false, 'idle'])
})
