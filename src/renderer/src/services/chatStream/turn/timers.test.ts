/*
 * Checks on a test clock that a reported return of the deployment cuts a 30-second reconnect wait
 * short.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, it, vi } from 'vitest'
import { returns } from '../../session/returns'
import { createTurnTimers } from './timers'

it('lets a message go on as soon as the deployment is back, and not after half a minute', async () => {
  const clock = createTestClock()
  const dispatch = vi.fn()
  createTurnTimers(clock, dispatch, () => undefined).waitToReconnect(30_000)
  await clock.advance(5000)
  expect(dispatch).not.toHaveBeenCalled()
  returns.dispatch('http://deployment/v1')
  await clock.advance(1000)
  expect(dispatch.mock.calls).toEqual([[{ type: 'reconnect-due' }]])
  // Runs well past the original 30 seconds: a countdown that the return had not ended would
  // dispatch a second time here.
  await clock.advance(60_000)
  expect(dispatch).toHaveBeenCalledTimes(1)
})
