import { type Check, type Checked, having, listOf, number, oneOf, text } from '@shared/json/checks'
import {
  buildRecurrencePayload,
  defaultRecurrenceBuilderState,
  recurrenceToBuilderState,
  type RecurrenceBuilderState,
} from '@renderer/services/loomwell/schedules/recurrence'
import type { NewSchedule, Schedule } from '@renderer/services/loomwell/schedules/scheduleClient'
import { formatDateTimeLocalInTimeZone } from '@renderer/services/loomwell/schedules/zoneTimes'

const isBuilderState: Check<RecurrenceBuilderState> = having({
  kind: oneOf(['interval', 'daily', 'weekly']),
  intervalUnit: oneOf(['minutes', 'hours']),
  intervalValue: number,
  hour: number,
  minute: number,
  weekdays: listOf(number),
})
const fields = {
  title: text,
  prompt: text,
  kind: oneOf(['one_shot', 'recurring']),
  /** Date and time by the clocks of the zone, or empty. */
  when: text,
  recurrence: isBuilderState,
}
export const isScheduleForm = having({ ...fields, timezone: text })
/** What the fields hold, each also while another kind is chosen. */
export type ScheduleForm = Checked<typeof isScheduleForm>

/** Those that somebody has changed. */
export const isBegunForm = having({}, fields)
export type BegunForm = Checked<typeof isBegunForm>

export const emptyForm = (timezone: string): ScheduleForm => ({
  title: '',
  prompt: '',
  kind: 'one_shot',
  when: '',
  recurrence: defaultRecurrenceBuilderState(),
  timezone,
})

export function formOf(schedule: Schedule): ScheduleForm {
  const { title, prompt, timezone, next_run, recurrence } = schedule
  const kind = schedule.kind === 'recurring' ? 'recurring' : 'one_shot'
  const isPlanned = kind === 'one_shot' && next_run
  return {
    title,
    prompt,
    kind,
    when: isPlanned ? formatDateTimeLocalInTimeZone(next_run, timezone) : '',
    recurrence: recurrenceToBuilderState(recurrence),
    timezone,
  }
}

type Timing = Pick<NewSchedule, 'timezone' | 'kind' | 'when' | 'recurrence'>

/** Kind, zone and time go together. */
const timingOf = ({ kind, timezone, when, recurrence }: ScheduleForm): Timing =>
  kind === 'recurring'
    ? { timezone, kind, recurrence: buildRecurrencePayload(recurrence) ?? undefined }
    : { timezone, kind, when: when.trim() || undefined }

export const isRetimed = (form: ScheduleForm, stored: ScheduleForm): boolean =>
  JSON.stringify(timingOf(form)) !== JSON.stringify(timingOf(stored))

/** What keeps the form from being sent; empty when nothing does. */
export function problemOf(form: ScheduleForm, stored?: ScheduleForm): string {
  if (stored && !isRetimed(form, stored)) return ''
  const { when, recurrence } = timingOf(form)
  if (form.kind === 'recurring')
    return recurrence ? '' : 'Choose a valid recurrence — e.g. select at least one weekday.'
  return when ? '' : 'Choose when this schedule should fire.'
}

export const newScheduleOf = (form: ScheduleForm): NewSchedule => ({
  title: form.title.trim(),
  prompt: form.prompt.trim(),
  ...timingOf(form),
})

/** Only what a person has changed: an agent may have set the rest meanwhile, and a new time wakes a schedule up. */
export function changesOf(form: ScheduleForm, stored: ScheduleForm): Partial<NewSchedule> {
  const [title, prompt] = [form.title.trim(), form.prompt.trim()]
  return {
    ...(title !== stored.title.trim() && { title }),
    ...(prompt !== stored.prompt.trim() && { prompt }),
    ...(isRetimed(form, stored) && timingOf(form)),
  }
}
