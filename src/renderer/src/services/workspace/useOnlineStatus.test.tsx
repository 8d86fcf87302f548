/*
 * Runs the two hooks together as a component would, with the error in real state, so that clearing
 * it on reconnection shows in the result.
 */
import { act, renderHook } from '@testing-library/react'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { SERVER_UNREACHABLE_MESSAGE } from '../loomwell/transport'
import { useOfflineAwareError, useOnlineStatus } from './useOnlineStatus'

it.each([
  { error: SERVER_UNREACHABLE_MESSAGE, offline: '', backOnline: '' },
  { error: 'Server Error: Boom', offline: 'Server Error: Boom', backOnline: 'Server Error: Boom' },
])('shows "$error" as "$offline" while offline, then as "$backOnline"', (expected) => {
  const connection = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const { result } = renderHook(() => {
    const [error, setError] = useState(expected.error)
    return useOfflineAwareError(error, useOnlineStatus(), setError)
  })
  expect(result.current).toBe(expected.offline)
  // The getter has to change before the event: the listener reads `navigator.onLine` again, and an
  // unchanged value would cause no new render.
  connection.mockReturnValue(true)
  act(() => void window.dispatchEvent(new Event('online')))
  expect(result.current).toBe(expected.backOnline)
})
