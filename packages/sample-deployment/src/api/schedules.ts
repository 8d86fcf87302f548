/*
 * Lets people keep schedules: create, list, change, cancel and take back the last change. The
 * timing of a request is checked and turned into a next run in one place, for new and changed
 * schedules alike. Before a change the old version is kept in a map shared through the world's
 * data, and revert puts it back. Changes end in tell, which notifies the owner and builds the
 * answer.
 */
import { z } from 'zod'
import { isoTime } from '../clock.ts'
import type { Person } from '../data/people.ts'
import { fromWallTime, nextRun, recurrence } from '../data/recurrence.ts'
import { SCHEDULE_STATUSES, type Schedule } from '../data/schedules.ts'
import { conflict, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { timezone } from '../http/schemas.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

/**
 * Accepts minutes without seconds or offset, such as 2026-05-04T09:00, because the time zone comes
 * in a field of its own. A trailing Z would name a moment in UTC and is refused.
 */
const wallTime = z.iso
  .datetime({ local: true, precision: -1 })
  .refine((text) => !text.endsWith('Z'), 'Expected the time that a clock on the wall shows')
const given = z.strictObject({
  title: z.string().min(1).max(255),
  prompt: z.string().min(1),
  kind: z.enum(['one_shot', 'recurring']),
  timezone,
  when: wallTime.optional(),
  recurrence: recurrence.optional(),
})

export function scheduleRoutes({ signedIn }: Routes, { clock, data, events }: World) {
  const { earlierSchedules: earlier } = data

  /** Nobody runs schedules here, but their next run lies ahead, however long the deployment is up. */
  function scheduleRecord({ user_id: _owner, ...schedule }: Schedule) {
    const { next_run, recurrence, timezone } = schedule
    // A recurring schedule whose stored run has passed gets its next one worked out for the
    // answer; the stored record is not touched. One-shot schedules have no recurrence and
    // cancelled ones no next run, so both go out as they are.
    if (!recurrence || !next_run || Date.parse(next_run) > clock.now()) return schedule
    return { ...schedule, next_run: isoTime(nextRun(recurrence, clock.now(), timezone)) }
  }
  // Somebody else's schedule is reported as missing, just like an unknown id.
  function scheduleOf(id: string, user: Person): Schedule {
    const schedule = data.schedules.find((each) => each.id === id && each.user_id === user.id)
    if (!schedule) throw notFound('No such schedule')
    return schedule
  }
  // The schema leaves both when and recurrence optional, so the rule that exactly one of them fits
  // the kind is kept here.
  function timing({
    kind,
    recurrence,
    timezone,
    when,
  }: Omit<z.output<typeof given>, 'title' | 'prompt'>) {
    if (kind === 'recurring') {
      if (!recurrence || when)
        throw invalid('recurrence', 'A recurring schedule needs a recurrence')
      const next_run = isoTime(nextRun(recurrence, clock.now(), timezone))
      return { kind, timezone, recurrence, next_run, status: 'active' as const }
    }
    if (!when || recurrence) throw invalid('when', 'Choose when the schedule runs')
    // The moment depends on the zone, so the wall time is converted before it is compared with
    // now. A time equal to now is refused as well.
    const at = fromWallTime(when, timezone)
    if (at <= clock.now()) throw invalid('when', 'Choose a time that lies ahead')
    return { kind, timezone, recurrence: null, next_run: isoTime(at), status: 'scheduled' as const }
  }
  function tell(schedule: Schedule, type: string) {
    const payload = { schedule: scheduleRecord(schedule) }
    events.publish('notifications', `schedule.${type}`, payload, { to: [schedule.user_id] })
    return scheduleRecord(schedule)
  }
  // The copy is needed because the schedule is then changed in place. Each change overwrites the
  // version saved before it, so one step can be taken back, not two.
  function change(schedule: Schedule, patch: Partial<Schedule>): Schedule {
    earlier.set(schedule.id, { ...schedule })
    return Object.assign(schedule, patch, { updated_at: isoTime(clock.now()) })
  }

  // Without a status in the query, each schedule is compared with its own status and so passes.
  signedIn.get(
    '/schedules',
    { query: z.strictObject({ status: z.enum(SCHEDULE_STATUSES).optional() }) },
    ({ query, user }) => ({
      schedules: data.schedules
        .filter(({ user_id }) => user_id === user.id)
        .filter(({ status }) => (query.status ?? status) === status)
        .map(scheduleRecord),
    }),
  )
  signedIn.get('/schedules/:id', {}, ({ param, user }) => ({
    schedule: scheduleRecord(scheduleOf(param('id'), user)),
  }))
  signedIn.post('/schedules', { body: given }, ({ body, user }) => {
    const { title, prompt } = body
    const schedule: Schedule = {
      id: newId(),
      user_id: user.id,
      title,
      prompt,
      ...timing(body),
      last_run_at: null,
      conversation_id: null,
      created_at: isoTime(clock.now()),
      updated_at: isoTime(clock.now()),
    }
    data.schedules.push(schedule)
    return tell(schedule, 'created')
  })
  signedIn.patch('/schedules/:id', { body: given.partial() }, ({ body, param, user }) => {
    const schedule = scheduleOf(param('id'), user)
    // What remains in when are the timing fields the request really sent; a body with just a title
    // leaves it empty.
    const { title = schedule.title, prompt = schedule.prompt, ...when } = body
    const { kind, timezone } = schedule
    // The stored recurrence is dropped on a switch to one_shot, since timing refuses a one-shot
    // schedule that has one.
    const recurrence = when.kind === 'one_shot' ? undefined : (schedule.recurrence ?? undefined)
    const isRetimed = Object.keys(when).length > 0
    // Sent fields override the stored ones, so a new timezone alone recalculates a recurring
    // schedule. A one-shot schedule must send its time again, as the stored record has no wall
    // time. Timing also sets the status, so retiming a cancelled schedule makes it live again.
    const retimed = isRetimed ? timing({ kind, timezone, recurrence, ...when }) : {}
    const before = earlier.get(schedule.id)
    if (schedule.status === 'cancelled' && before && !isRetimed) {
      // What its person brings back later is the same schedule in new words.
      Object.assign(before, { title, prompt })
      // Going through change here would replace the saved live version with the cancelled one, and
      // revert could no longer bring the schedule back.
      return tell(Object.assign(schedule, { title, prompt }), 'updated')
    }
    return tell(change(schedule, { title, prompt, ...retimed }), 'updated')
  })
  signedIn.delete('/schedules/:id', {}, ({ param, user }) => {
    const schedule = scheduleOf(param('id'), user)
    if (schedule.status === 'cancelled') throw conflict('This schedule is cancelled already')
    // The saved version still has its next run and status, which is what revert restores.
    return tell(change(schedule, { status: 'cancelled', next_run: null }), 'cancelled')
  })
  signedIn.post('/schedules/:id/revert', {}, ({ param, user }) => {
    const schedule = scheduleOf(param('id'), user)
    const before = earlier.get(schedule.id)
    if (!before) throw conflict('There is no change to take back')
    // The saved version is used up, so a second revert in a row is a conflict.
    earlier.delete(schedule.id)
    return tell(Object.assign(schedule, before), 'restored')
  })
}
