/*
 * Checks which parts of a schedule form are sent. The first test lays edits over the form of a
 * stored schedule and expects from changesOf just what differs, with no complaint from problemOf.
 * The second starts from an empty form in UTC and goes through missing times to a complete
 * recurring schedule.
 */
import { expect, it } from 'vitest'
import type { NewSchedule, Schedule } from '@renderer/services/loomwell/schedules/scheduleClient'
import {
  changesOf,
  emptyForm,
  formOf,
  newScheduleOf,
  problemOf,
  type ScheduleForm,
} from './scheduleForm'

/**
 * Berlin is two hours ahead of UTC in July, so formOf turns 06:00Z into '2026-07-07T08:00'. Typing
 * that same time again therefore counts as no change.
 */
const once: Schedule = {
  id: 's1',
  title: 'Ask the laboratory',
  prompt: 'Ask for the answer.',
  kind: 'one_shot',
  timezone: 'Europe/Berlin',
  status: 'scheduled',
  recurrence: null,
  next_run: '2026-07-07T06:00:00Z',
  last_run_at: null,
}
/**
 * Without a next run, the time is empty in the stored and the edited form alike. Their timing is
 * equal, so problemOf returns before it would ask for a time.
 */
const over = { ...once, status: 'cancelled', next_run: null }
const weekly = {
  ...once,
  kind: 'recurring',
  recurrence: { type: 'weekly', weekdays: [0], hour: 9, minute: 0 },
}

it.each<[string, Schedule, Partial<ScheduleForm>, Partial<NewSchedule>]>([
  ['a corrected title', once, { title: ' Ask again ' }, { title: 'Ask again' }],
  ['nothing, typed and taken back', once, { kind: 'one_shot', when: '2026-07-07T08:00' }, {}],
  [
    'another time, with its zone',
    once,
    { when: '2026-07-07T09:00' },
    { timezone: 'Europe/Berlin', kind: 'one_shot', when: '2026-07-07T09:00' },
  ],
  ['the instructions of one that is over', over, { prompt: 'Wait.' }, { prompt: 'Wait.' }],
  [
    'another kind',
    weekly,
    { kind: 'one_shot', when: '2026-07-07T09:00' },
    { timezone: 'Europe/Berlin', kind: 'one_shot', when: '2026-07-07T09:00' },
  ],
])('sends only %s', (_, schedule, typed, sent) => {
  const stored = formOf(schedule)
  const form = { ...stored, ...typed }
  expect([problemOf(form, stored), changesOf(form, stored)]).toEqual(['', sent])
})

it('sends no schedule without a time', () => {
  const form = { ...emptyForm('UTC'), title: 'Mail', prompt: 'Read it.' }
  expect(problemOf(form)).toContain('when this schedule should fire')
  const { recurrence } = form
  // No weekday means no recurrence to send, which problemOf reports just as it does an empty time.
  const never = {
    ...form,
    kind: 'recurring',
    recurrence: { ...recurrence, kind: 'weekly', weekdays: [] },
  } as const
  expect(problemOf(never)).toContain('at least one weekday')
  expect(newScheduleOf({ ...form, kind: 'recurring' })).toEqual({
    title: 'Mail',
    prompt: 'Read it.',
    timezone: 'UTC',
    kind: 'recurring',
    recurrence: { type: 'daily', hour: 9, minute: 0 },
  })
})
