/*
 * Draws the fields of a recurring schedule: the kind of recurrence first, then the fields that
 * belong to that kind. It keeps no state of its own. Each control reports just the fields it
 * changes, and the owner has to merge them into the recurrence and pass the result back in, or the
 * control goes on showing the old value.
 */
import { NumberField } from '@renderer/kit/controls/NumberField'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import { TextField } from '@renderer/kit/controls/TextField'
import { SCHEDULE_WEEKDAY_LABELS } from '@renderer/services/loomwell/schedules/recurrence'
import type { WorkflowRecurrence } from '@renderer/services/loomwell/workflows/graph'
import { FormSelect } from '../FormSelect'

const KINDS = [
  { value: '', label: 'Choose recurrence', hidden: true },
  { value: 'interval', label: 'Every interval' },
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
] as const
const UNITS = [
  { value: 'minutes', label: 'Minutes' },
  { value: 'hours', label: 'Hours' },
] as const
/**
 * The position in the label list is the weekday number that gets stored, so reordering that list
 * would change the meaning of saved schedules.
 */
const DAYS = SCHEDULE_WEEKDAY_LABELS.map((label, day) => ({ value: String(day), label }))

interface RecurrenceFormProps {
  recurrence: WorkflowRecurrence
  /** By whose clocks the time is meant now. */
  shownZone: string
  /** By whose clocks it is meant after a change. */
  timezone: string
  onChange(change: WorkflowRecurrence): void
}

/** How often a workflow runs. A draft may be incomplete: the deployment says what is missing. */
export function RecurrenceForm(props: RecurrenceFormProps) {
  const { recurrence, shownZone, timezone, onChange } = props
  const { type, unit, value, weekdays } = recurrence
  // Anything but minutes is shown as hours, even a missing unit. The unit is therefore sent along
  // with a new kind or number, so that what is stored agrees with what is shown.
  const shownUnit = unit === 'minutes' ? unit : 'hours'
  // A missing or unfamiliar type becomes the empty choice, which shows the placeholder and none of
  // the further fields.
  const kind = KINDS.find((each) => each.value === type)?.value ?? ''
  return (
    <>
      <FormSelect
        label="Repeat"
        options={KINDS}
        value={kind}
        onChange={(next) =>
          onChange({ type: next, ...(next === 'interval' && { unit: shownUnit }) })
        }
      />
      {kind === 'interval' && (
        <div className="form-pair">
          <NumberField
            label="Every"
            min={1}
            value={value || null}
            // What the form shows beside it is what the person means.
            onChange={(next) => onChange({ value: next, unit: shownUnit })}
          />
          <FormSelect
            label="Unit"
            options={UNITS}
            value={shownUnit}
            onChange={(next) => onChange({ unit: next })}
          />
        </div>
      )}
      {kind === 'weekly' && <Weekdays days={weekdays ?? []} onChange={onChange} />}
      {(kind === 'daily' || kind === 'weekly') && (
        <TextField
          label="Time"
          type="time"
          value={timeText(recurrence)}
          hint={
            shownZone === timezone
              ? `Times are in ${timezone}`
              : `Times are in ${shownZone}. A change of the schedule sets ${timezone}.`
          }
          onChange={({ target }) => onChange(timeOf(target.value))}
        />
      )}
    </>
  )
}

interface WeekdaysProps {
  days: readonly number[]
  onChange(change: WorkflowRecurrence): void
}

/**
 * The control works with strings, the recurrence with numbers. Each change replaces the whole list
 * in ascending order: choosing 5 and then 1 gives [1, 5].
 */
function Weekdays({ days, onChange }: WeekdaysProps) {
  return (
    <div className="field">
      <span className="field-label">Days of week</span>
      <SegmentedControl
        multiple
        ariaLabel="Days of week"
        size="xs"
        options={DAYS}
        value={days.map(String)}
        onChange={(next) => onChange({ weekdays: next.map(Number).sort((a, b) => a - b) })}
      />
      {days.length === 0 && <span className="field-hint">Select one or more days.</span>}
    </div>
  )
}

function timeText({ hour, minute }: WorkflowRecurrence): string {
  // Zero is a valid hour and minute, so the test is for null or undefined alone. 9 and 5 give
  // "09:05", 0 and 0 give "00:00", and half a time gives an empty field.
  if (hour == null || minute == null) return ''
  return [hour, minute].map((part) => String(part).padStart(2, '0')).join(':')
}

function timeOf(text: string): WorkflowRecurrence {
  // "09:05" becomes hour 9 and minute 5. A cleared field gives undefined for both, which
  // overwrites the old time when the owner merges it.
  const [hour, minute] = text ? text.split(':').map(Number) : []
  return { hour, minute }
}
