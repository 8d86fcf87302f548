import { atEnd } from '@shared/testing/atEnd'
import type { Clock } from '@shared/time/clock'
import { vi } from 'vitest'

const FRAME_MS = 16

/** A display for all windows, whose frames come with the time of this clock. */
export function showFrames(clock: Clock) {
  const waiting = new Map<number, () => void>()
  let last = 0
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => {
    const frame = (last += 1)
    const show = () => {
      waiting.delete(frame)
      run()
    }
    waiting.set(frame, clock.after(FRAME_MS, show))
    return frame
  })
  vi.stubGlobal('cancelAnimationFrame', (frame: number) => {
    waiting.get(frame)?.()
    waiting.delete(frame)
  })
  atEnd(() => void vi.unstubAllGlobals())
}
