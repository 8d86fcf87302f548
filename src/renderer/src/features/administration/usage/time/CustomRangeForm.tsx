/*
 * Keeps a draft of two dates and hands it on only when it is submitted and customRangeError has no
 * objection. Until then nothing outside the form changes, and a refusal takes the place of the
 * hint below the fields. Cancel and Escape both leave through onCancel with the draft dropped.
 */
import { type FormEvent, type KeyboardEvent, useId, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { type ChosenDays, customRangeError } from './timeRanges'

interface CustomRangeFormProps {
  suggested: ChosenDays
  /** The deployment's today, once it is known. */
  today?: string | null
  onApply(days: ChosenDays): void
  onCancel(): void
}

/** Asks for the first and the last day of a report. */
export function CustomRangeForm({ suggested, today, onApply, onCancel }: CustomRangeFormProps) {
  const id = useId()
  // The suggestion is read only on mount; later changes to the prop do not touch the draft. A
  // fresh start needs a new key, which TimeControls gives.
  const [days, setDays] = useState(suggested)
  const [error, setError] = useState('')
  // A date input reports an empty string while its date is incomplete, and customRangeError
  // refuses that. `max` only guides the picker: the form is noValidate, so the browser does not
  // block a later day on submit.
  const field = (name: keyof ChosenDays) => ({
    className: 'text-input text-input--md',
    type: 'date',
    max: today ?? undefined,
    value: days[name],
    onChange: ({ target }: { target: HTMLInputElement }) =>
      setDays({ ...days, [name]: target.value }),
  })

  function apply(event: FormEvent) {
    event.preventDefault()
    // An empty refusal means the days are fine, and storing it also clears the message of an
    // earlier attempt.
    const refusal = customRangeError(days, today)
    setError(refusal)
    if (!refusal) onApply(days)
  }
  /** The page stays open. */
  function cancelByEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    event.preventDefault()
    onCancel()
  }

  return (
    <form
      className="usage-custom-range"
      aria-label="Custom date range"
      noValidate
      onSubmit={apply}
      onKeyDown={cancelByEscape}
    >
      <label htmlFor={`${id}-first`}>From</label>
      <input id={`${id}-first`} aria-label="Usage start date" autoFocus {...field('first')} />
      <label htmlFor={`${id}-last`}>To (inclusive)</label>
      <input id={`${id}-last`} aria-label="Usage end date" {...field('last')} />
      <Button type="submit" variant="primary">
        Apply range
      </Button>
      <Button variant="ghost" onClick={onCancel}>
        Cancel
      </Button>
      {error ? (
        <FormMessage role="alert">{error}</FormMessage>
      ) : (
        <p>Up to 366 days. Dates use the Deployment timezone. Apply to update the report.</p>
      )}
    </form>
  )
}
