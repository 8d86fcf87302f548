/*
 * Checks on a test clock that schedule frames are gathered into one call, and that the predicate
 * passed along names the right schedules.
 */
import { expect, it } from 'vitest'
import { createTestClock } from '@shared/testing/testClock'
import { createWorkspaceEvents } from '@renderer/services/loomwell/workspaceEvents'
import { followScheduleChanges } from './followScheduleChanges'

it('tells of a burst of changes once, and whom it concerns', async () => {
  const clock = createTestClock()
  const events = createWorkspaceEvents()
  const told: boolean[][] = []
  const stop = followScheduleChanges({ clock, events }, (isConcerned) =>
    told.push(['s1', 's2'].map(isConcerned)),
  )
  const tell = (type: string, payload?: object) =>
    events.dispatchNotificationFrame({ channel: 'notifications', type, payload })

  tell('schedule.updated', { schedule: { id: 's1' } })
  await clock.advance(299)
  // Comes at 299 ms and starts the wait of 300 ms again; the notification after it doesn't, so the
  // call is due at 299 + 300.
  tell('schedule.fired', { schedule_id: 's3' })
  tell('notification.received', {})
  await clock.advance(299)
  expect(told).toEqual([])
  await clock.advance(1)
  expect(told).toEqual([[true, false]])

  tell('sync_required')
  await clock.advance(300)
  expect(told.at(-1)).toEqual([true, true])
  // Still waiting when `stop` is called, which must cancel it: the count stays at two.
  tell('schedule.updated', { schedule_id: 's1' })
  stop()
  await clock.advance(300)
  expect(told).toHaveLength(2)
})
