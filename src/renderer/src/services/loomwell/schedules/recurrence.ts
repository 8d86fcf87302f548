import { byMember, having, listOf, number, oneOf, type Checked } from '@shared/json/checks'

const INTERVAL_UNITS = ['minutes', 'hours'] as const
type IntervalUnit = (typeof INTERVAL_UNITS)[number]

const timeOfDay = { hour: number, minute: number }
const isRecurrence = byMember('type', {
  interval: having({ type: oneOf(['interval']), unit: oneOf(INTERVAL_UNITS), value: number }),
  daily: having({ type: oneOf(['daily']), ...timeOfDay }),
  /** Monday is 0. */
  weekly: having({ type: oneOf(['weekly']), weekdays: listOf(number), ...timeOfDay }),
})
/** How often something runs, by the clocks of its own zone. */
export type Recurrence = Checked<typeof isRecurrence>

/** By the number of the day. */
export const SCHEDULE_WEEKDAY_LABELS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'] as const

/** What a form holds about a recurrence, as it was typed and for all kinds at once. */
export interface RecurrenceBuilderState {
  kind: Recurrence['type']
  intervalUnit: IntervalUnit
  intervalValue: number
  hour: number
  minute: number
  weekdays: readonly number[]
}

export const defaultRecurrenceBuilderState = (): RecurrenceBuilderState => ({
  kind: 'daily',
  intervalUnit: 'minutes',
  intervalValue: 30,
  hour: 9,
  minute: 0,
  weekdays: [0],
})

function clampInt(value: number, min: number, max: number): number {
  return Number.isFinite(value) ? Math.min(Math.max(Math.trunc(value), min), max) : min
}

/** Null when nothing follows from what was typed. */
export function buildRecurrencePayload(state: RecurrenceBuilderState): Recurrence | null {
  const time = { hour: clampInt(state.hour, 0, 23), minute: clampInt(state.minute, 0, 59) }
  switch (state.kind) {
    case 'interval': {
      const value = Math.trunc(state.intervalValue)
      const isUsable = Number.isFinite(value) && value > 0
      return isUsable ? { type: 'interval', unit: state.intervalUnit, value } : null
    }
    case 'daily':
      return { type: 'daily', ...time }
    case 'weekly': {
      const weekdays = SCHEDULE_WEEKDAY_LABELS.map((_, day) => day).filter((day) =>
        state.weekdays.includes(day),
      )
      return weekdays.length > 0 ? { type: 'weekly', weekdays, ...time } : null
    }
  }
}

/** Begins a form with a stored recurrence; with the defaults when there is none that it knows. */
export function recurrenceToBuilderState(recurrence: unknown): RecurrenceBuilderState {
  const state = defaultRecurrenceBuilderState()
  if (!isRecurrence(recurrence)) return state
  switch (recurrence.type) {
    case 'interval':
      return {
        ...state,
        kind: 'interval',
        intervalUnit: recurrence.unit,
        intervalValue: recurrence.value,
      }
    case 'daily':
      return { ...state, kind: 'daily', hour: recurrence.hour, minute: recurrence.minute }
    case 'weekly': {
      const { hour, minute, weekdays } = recurrence
      return {
        ...state,
        kind: 'weekly',
        hour,
        minute,
        weekdays: weekdays.length > 0 ? weekdays : state.weekdays,
      }
    }
  }
}
