/*
 * Renders the controls for an interval, a daily or a weekly recurrence. It keeps no state: the
 * value comes from the parent, and each change goes back as a complete new value. The kind decides
 * which controls are shown, while the values of the hidden ones stay in the state.
 */
import type { ReactNode } from 'react'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import { Select } from '@renderer/kit/controls/Select'
import {
  SCHEDULE_WEEKDAY_LABELS,
  type RecurrenceBuilderState,
} from '@renderer/services/loomwell/schedules/recurrence'

const KINDS = [
  { value: 'interval', label: 'Every N' },
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
] as const
const UNITS = [
  { value: 'minutes', label: 'minutes' },
  { value: 'hours', label: 'hours' },
] as const
/**
 * A day's value is its index in the labels, as text because the control works with strings. Index
 * 2 becomes '2', and `Number` turns it back when days are chosen.
 */
const DAYS = SCHEDULE_WEEKDAY_LABELS.map((label, day) => ({ value: String(day), label }))

interface RecurrenceFieldsProps {
  /**
   * An `intervalValue` of 0 stands for an empty field: clearing the input gives Number('') = 0,
   * which is shown as '' again, so that `required` applies.
   */
  value: RecurrenceBuilderState
  onChange(value: RecurrenceBuilderState): void
  /** Says whose clocks are meant. */
  hint: ReactNode
  /**
   * Must be the id of the element given as `hint`, since the time input refers to it as its
   * description.
   */
  hintId: string
}

/** How often something is to happen. */
export function RecurrenceFields({ value, onChange, hint, hintId }: RecurrenceFieldsProps) {
  // Merges one changed part into the whole value. Going from weekly to interval and back therefore
  // keeps the chosen weekdays and the time.
  const change = (part: Partial<RecurrenceBuilderState>) => onChange({ ...value, ...part })
  return (
    <div className="recurrence-fields" role="group" aria-label="Recurrence">
      <SegmentedControl
        ariaLabel="Recurrence kind"
        appearance="joined"
        size="sm"
        options={KINDS}
        value={value.kind}
        onChange={(kind) => change({ kind })}
      />
      {value.kind === 'weekly' && (
        <SegmentedControl
          multiple
          ariaLabel="Days of week"
          size="sm"
          className="recurrence-days"
          options={DAYS}
          value={value.weekdays.map(String)}
          onChange={(days) => change({ weekdays: days.map(Number).sort((a, b) => a - b) })}
        />
      )}
      {value.kind === 'interval' ? (
        <div className="recurrence-line">
          <span id="recurrence-every">Every</span>
          <input
            className="text-input text-input--md"
            type="number"
            aria-labelledby="recurrence-every"
            required
            min={1}
            step={1}
            value={value.intervalValue || ''}
            onChange={({ target }) => change({ intervalValue: Number(target.value) })}
          />
          <Select
            aria-label="Unit"
            options={UNITS}
            value={value.intervalUnit}
            onChange={(intervalUnit) => change({ intervalUnit })}
          />
          {hint}
        </div>
      ) : (
        <div className="recurrence-line">
          <label htmlFor="recurrence-time">At</label>
          <input
            id="recurrence-time"
            className="text-input text-input--md"
            type="time"
            required
            aria-describedby={hintId}
            value={timeText(value)}
            // Without a value while its hour is typed anew: then the minutes stay.
            onChange={({ target }) => target.value && change(timeOf(target.value))}
          />
          {hint}
        </div>
      )}
    </div>
  )
}

/**
 * A time input takes two digits for each part: hour 9 and minute 5 become '09:05'. Unpadded, '9:5'
 * would be refused and the field left empty.
 */
const timeText = ({ hour, minute }: RecurrenceBuilderState) =>
  [hour, minute].map((part) => String(part).padStart(2, '0')).join(':')

/**
 * Reverses `timeText`: '09:30' gives hour 9 and minute 30. A part that is missing or no number
 * becomes 0, and seconds, should there be some, are ignored.
 */
function timeOf(text: string): Pick<RecurrenceBuilderState, 'hour' | 'minute'> {
  const [hour = 0, minute = 0] = text.split(':').map((part) => Number(part) || 0)
  return { hour, minute }
}
