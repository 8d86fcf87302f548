/*
 * Feeds frames to `createScheduleFireTracking` and reads the outcome from a real toast store. Both
 * run on one test clock, so waiting times are stepped through exactly. Clock, store and tracking
 * are made anew before each test, so no remembered firing or started run passes from one to the
 * next.
 */
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, vi } from 'vitest'
import { createToastStore, type ToastStore } from '@renderer/kit/toasts/toastStore'
import { createScheduleFireTracking } from './createScheduleFireTracking'

let clock: TestClock
let toast: ToastStore
let tracking: ReturnType<typeof createScheduleFireTracking>
const openConversation = vi.fn()
beforeEach(() => {
  clock = createTestClock()
  toast = createToastStore(clock)
  tracking = createScheduleFireTracking({ clock, toast, openConversation })
})

/**
 * Counted from the test clock, against which the tracking measures whether a firing is fresh.
 */
const secondsAgo = (seconds: number) => new Date(clock.now() - seconds * 1000).toISOString()
const fire = (payload: object = {}) =>
  tracking.handleFrame({
    type: 'schedule.fired',
    payload: {
      schedule_id: 's1',
      scheduled_for: secondsAgo(1),
      title: 'Daily digest',
      conversation_id: 'c1',
      ...payload,
    },
  })
const complete = (body: string, notification: object = {}) =>
  tracking.handleFrame({
    type: 'notification.received',
    payload: { notification: { origin: 'schedule', conversation_id: 'c1', body, ...notification } },
  })
const shown = () => toast.getToasts().map(({ variant, message }) => [variant, message])

it.each([
  ['Daily digest failed', 'error', 'Daily digest failed'],
  ['Daily digest failed to find news', 'success', 'Daily digest failed to find news'],
  ['## **Three** prices rose', 'success', 'Three prices rose'],
  ['', 'success', 'Daily digest finished'],
])('ends a started run that answers "%s" as a %s', async (body, variant, message) => {
  fire()
  expect(shown()).toEqual([['loading', 'Daily digest started']])
  // Neither this nor the next may end the run: a null origin fails the payload check, and no run
  // was started in 'c2'.
  complete('Somebody writes', { origin: null })
  complete('Elsewhere', { conversation_id: 'c2' })
  complete(body)
  expect(shown()).toEqual([[variant, message]])
  toast.getToasts()[0]?.action?.onClick()
  expect(openConversation).toHaveBeenLastCalledWith('c1')
  await clock.advance(6000)
  expect(shown()).toEqual([])
})

it('tells each firing once, and none that is old', () => {
  // Exactly at the limit: 120,000 ms is not less than 120,000 ms, so this is old. 'soon' below
  // parses to NaN, for which the comparison is false as well.
  fire({ scheduled_for: secondsAgo(120) })
  fire({ scheduled_for: 'soon' })
  expect(shown()).toEqual([])
  fire({ title: ' ' })
  // The clock stands still, so both firings have the same schedule and time, and the second is
  // dropped. The blank title falls back to 'Schedule'.
  fire({ title: ' ' })
  expect(shown()).toEqual([['loading', 'Schedule started']])
})

it('tells two runs in one conversation apart by what failed', () => {
  fire()
  fire({ schedule_id: 's2', title: 'Prices' })
  // The body names the first run. Without that match the latest one, 'Prices', would be taken; now
  // it is left for the next message.
  complete('Daily digest failed')
  complete('Three prices rose.')
  expect(shown()).toEqual([
    ['error', 'Daily digest failed'],
    ['success', 'Three prices rose.'],
  ])
})

it('waits ten minutes for a run, but not for one of somebody who has left', async () => {
  fire({ conversation_id: null })
  await clock.advance(600_000)
  expect(shown()).toEqual([['info', 'Daily digest started']])
  // The hint that replaces the loading toast stays for 4,000 ms.
  await clock.advance(4000)
  expect(shown()).toEqual([])
  fire({ conversation_id: 'c2' })
  complete('Three prices rose.', { conversation_id: 'c2' })
  fire({ schedule_id: 's2' })
  // One is the finished run in 'c2', the other the run just started. `dismissAll` takes both away
  // and forgets the run, so 'Done' finds nothing to update.
  expect(shown()).toHaveLength(2)
  tracking.dismissAll()
  complete('Done')
  expect(shown()).toEqual([])
})
