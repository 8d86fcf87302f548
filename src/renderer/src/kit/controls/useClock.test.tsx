import { act, renderHook } from '@testing-library/react'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { useClock } from './useClock'
import { useHasPassed } from './useHasPassed'

const MINUTE_MS = 60_000
const NIGHT_MS = 10 * 60 * MINUTE_MS

it.each(['with the next second', 'as soon as people see the window'])(
  'knows how late it is after the computer slept, %s',
  async (when) => {
    const awake = createTestClock()
    let sleptMs = 0
    const clock = { ...awake, now: () => awake.now() + sleptMs }
    const evening = clock.now()
    const { result } = renderHook(() => ({
      now: useClock(true, MINUTE_MS, clock),
      hasPassed: useHasPassed(evening + NIGHT_MS, clock),
    }))
    await act(() => awake.advance(MINUTE_MS - 1))
    expect(result.current).toEqual({ now: evening, hasPassed: false })

    // Timers know nothing of the time meanwhile.
    sleptMs = NIGHT_MS
    await act(async () => {
      if (when === 'with the next second') await awake.advance(1)
      else document.dispatchEvent(new Event('visibilitychange'))
    })
    expect(result.current).toEqual({ now: clock.now(), hasPassed: true })
  },
)
