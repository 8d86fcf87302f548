/*
 * Takes one schedule through its whole life for each entry of `runtimes`: created, renamed,
 * cancelled and brought back. The steps build on each other through `created.id`. A separate table
 * covers finding the schedule's id in a notification.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo } from '../../session/testing/signIn'
import { runtimes } from '../testing/runtimes'
import { createScheduleClient, scheduleIdFromEvent } from './scheduleClient'

/**
 * Shared by the runs, so the lists may hold schedules of another run; the tests look for their own
 * id only.
 */
const deployment = await startDeployment()

it.each(runtimes)('plans, changes and brings back %s', async (_, connect) => {
  const client = createScheduleClient(connect(signInTo(deployment).session))
  const created = await client.createSchedule({
    title: 'Morning',
    prompt: 'Summarize my mail.',
    kind: 'recurring',
    timezone: 'Europe/Lisbon',
    recurrence: { type: 'daily', hour: 8, minute: 0 },
  })
  await client.updateSchedule(created.id, { title: 'Mornings' })
  await client.deleteSchedule(created.id)
  // The new title shows that the update was stored, and that cancelling left the schedule
  // readable.
  expect(await client.getSchedule(created.id)).toMatchObject({
    title: 'Mornings',
    status: 'cancelled',
  })
  expect((await client.listSchedules('cancelled')).map(({ id }) => id)).toContain(created.id)
  await client.revertSchedule(created.id)
  expect((await client.listSchedules('cancelled')).map(({ id }) => id)).not.toContain(created.id)
  expect((await client.listSchedules()).map(({ id }) => id)).toContain(created.id)
})

// The id of a nested schedule wins over `schedule_id`.
it.each([
  [{ schedule: { id: 's1' }, schedule_id: 's2' }, 's1'],
  [{ schedule_id: 's2' }, 's2'],
  [null, undefined],
])('knows which schedule %j is about', (payload, id) => {
  expect(scheduleIdFromEvent({ type: 'schedule.updated', payload })).toBe(id)
})
