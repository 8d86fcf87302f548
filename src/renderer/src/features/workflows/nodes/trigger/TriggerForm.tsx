/*
 * Edits what starts a workflow: a webhook, or a schedule that runs once or repeatedly. The trigger
 * belongs to the caller. Changes travel upwards and are completed on the way: CadenceForm merges a
 * partial recurrence into the whole one, and TriggerForm merges the cadence into the trigger and
 * stamps it with the person's time zone. The one piece of local state is the text being typed into
 * the date field.
 */
import { useState } from 'react'
import { TextField } from '@renderer/kit/controls/TextField'
import {
  formatDateTimeLocalInTimeZone,
  instantOfLocalTime,
} from '@renderer/services/loomwell/schedules/zoneTimes'
import type { WorkflowCadence, WorkflowTrigger } from '@renderer/services/loomwell/workflows/graph'
import { FormSelect } from '../FormSelect'
import { RecurrenceForm } from './RecurrenceForm'

const SCHEDULE = { value: 'schedule', label: 'Schedule' } as const
const TRIGGERS = [SCHEDULE, { value: 'webhook', label: 'Webhook' }] as const
const CADENCES = [
  { value: '', label: 'Choose cadence', hidden: true },
  { value: 'one_shot', label: 'One-shot' },
  { value: 'recurring', label: 'Recurring' },
] as const

interface TriggerFormProps {
  trigger: WorkflowTrigger
  /** The person's own. Whatever they change is meant by its clocks. */
  timezone: string
  hasWebhooks: boolean
  /** Nothing has changed since it was saved. */
  isSaved: boolean
  onChange(trigger: WorkflowTrigger): void
}

/** What starts a workflow. */
export function TriggerForm(props: TriggerFormProps) {
  const { trigger, timezone, hasWebhooks, isSaved, onChange } = props
  const { cadence, id, label, type } = trigger
  // Any type other than webhook is edited as a schedule. Webhook stays among the options for a
  // trigger that already is one, even where hasWebhooks is false. Changing the type keeps just the
  // id and label, so the cadence is dropped.
  const isWebhook = type === 'webhook'
  return (
    <>
      <FormSelect
        label="Trigger"
        aria-label="Trigger type"
        options={hasWebhooks || isWebhook ? TRIGGERS : [SCHEDULE]}
        value={isWebhook ? 'webhook' : 'schedule'}
        onChange={(next) => onChange({ id, label, type: next })}
      />
      {isWebhook && !isSaved && (
        <p className="workflow-form-note">
          Webhook endpoint settings and overlapping keys are available after this source is saved.
        </p>
      )}
      {!isWebhook && (
        <CadenceForm
          cadence={cadence ?? {}}
          timezone={timezone}
          onChange={(change) =>
            onChange({ ...trigger, cadence: { ...cadence, ...change, timezone } })
          }
        />
      )}
    </>
  )
}

interface CadenceFormProps {
  cadence: WorkflowCadence
  timezone: string
  onChange(change: WorkflowCadence): void
}

function CadenceForm({ cadence, timezone, onChange }: CadenceFormProps) {
  // The two kinds exclude each other: choosing one_shot sets recurrence to undefined, and choosing
  // recurring does the same to when. The key has to be present with undefined, because the merge
  // in TriggerForm would otherwise keep the old value.
  const { kind, recurrence, when } = cadence
  const isOnce = kind === 'one_shot'
  return (
    <>
      <FormSelect
        label="Cadence"
        aria-label="Schedule cadence"
        options={CADENCES}
        value={isOnce || kind === 'recurring' ? kind : ''}
        onChange={(next) =>
          onChange({ kind: next, [next === 'one_shot' ? 'recurrence' : 'when']: undefined })
        }
      />
      {isOnce && (
        <InstantField
          instant={when ?? undefined}
          timezone={timezone}
          onChange={(next) => onChange({ when: next })}
        />
      )}
      {kind === 'recurring' && (
        <RecurrenceForm
          recurrence={recurrence ?? {}}
          shownZone={cadence.timezone || timezone}
          timezone={timezone}
          onChange={(change) => onChange({ recurrence: { ...recurrence, ...change } })}
        />
      )}
    </>
  )
}

interface InstantFieldProps {
  instant: string | undefined
  timezone: string
  onChange(instant: string | undefined): void
}

/** Shows what is typed until it is left: a year arrives digit by digit. */
function InstantField({ instant, timezone, onChange }: InstantFieldProps) {
  // Null means that nobody is typing and the stored instant is shown. Without this text, an
  // unreported intermediate value would be replaced at once by the stored one. Leaving the field
  // drops whatever was not reported.
  const [typed, setTyped] = useState<string | null>(null)
  const stored = instant ? formatDateTimeLocalInTimeZone(instant, timezone) : ''

  function take(text: string) {
    setTyped(text)
    // An emptied field clears the instant. Other text is reported once its year has four digits
    // and no leading zero: "0202-05-01T10:00" is held back, "2025-05-01T10:00" is converted and
    // passed on.
    if (!text) onChange(undefined)
    else if (/^[1-9]\d{3}-/.test(text)) onChange(instantOfLocalTime(text, timezone))
  }
  return (
    <TextField
      label="Date and time"
      type="datetime-local"
      hint={`Times are in ${timezone}`}
      value={typed ?? stored}
      onChange={({ target }) => take(target.value)}
      onBlur={() => setTyped(null)}
    />
  )
}
