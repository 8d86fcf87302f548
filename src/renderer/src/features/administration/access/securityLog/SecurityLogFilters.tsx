/*
 * Collects the filters of the Security Log in local state and hands them on as one query when the
 * form is submitted. Typing alone calls nothing outside. A range of times that runs backwards is
 * stopped here with a message, and onApply is not called.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { Select } from '@renderer/kit/controls/Select'
import { TextField } from '@renderer/kit/controls/TextField'
import type { SecurityLogQuery } from '@renderer/services/loomwell/access/accessApi'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'

/**
 * The empty string means that no outcome was picked, and is labelled 'All outcomes'.
 */
const OUTCOMES = ['', 'attempt', 'authorized', 'denied', 'succeeded', 'failed'] as const

const EMPTY = { event: '', actor: '', target: '', since: '', until: '' }

/**
 * The input gives a time without a zone, which Date reads as local time. Two hours ahead of UTC,
 * 10:00 becomes 08:00Z. An empty field gives undefined, so that side of the range stays open.
 */
const timeOf = (local: string) => (local ? new Date(local).toISOString() : undefined)

interface SecurityLogFiltersProps {
  onApply(filters: SecurityLogQuery): void
}

/** Nothing is searched for until the filters are applied. */
export function SecurityLogFilters({ onApply }: SecurityLogFiltersProps) {
  const [fields, setFields] = useState(EMPTY)
  const [outcome, setOutcome] = useState<(typeof OUTCOMES)[number]>('')
  const [error, setError] = useState('')
  // Supplies the value and the handler to spread into a text field, so that each input changes
  // only its own key.
  const field = (name: keyof typeof EMPTY) => ({
    value: fields[name],
    onChange: ({ target }: { target: { value: string } }) =>
      setFields({ ...fields, [name]: target.value }),
  })

  function apply(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    const since = timeOf(fields.since)
    const until = timeOf(fields.until)
    // Both are ISO strings in UTC, so comparing them as text compares them as times. Equal times
    // pass, and so does a range with one open end.
    const isReversed = since !== undefined && until !== undefined && since > until
    // A valid range also clears the message from an earlier attempt.
    setError(isReversed ? formatLoomwellError('From must be before Until.') : '')
    if (isReversed) return
    onApply({
      event_name: fields.event.trim(),
      actor_id: fields.actor.trim(),
      target_id: fields.target.trim(),
      outcome,
      since,
      until,
    })
  }

  return (
    <form className="log-filters" onSubmit={apply}>
      <TextField
        hideLabel
        label="Event filter"
        placeholder="Event"
        maxLength={96}
        {...field('event')}
      />
      <TextField hideLabel label="Actor ID" placeholder="Actor ID" {...field('actor')} />
      <TextField hideLabel label="Target ID" placeholder="Target ID" {...field('target')} />
      <Select
        aria-label="Outcome"
        value={outcome}
        options={OUTCOMES.map((value) => ({ value, label: value || 'All outcomes' }))}
        onChange={setOutcome}
      />
      <TextField label="From" type="datetime-local" {...field('since')} />
      <TextField label="Until" type="datetime-local" {...field('until')} />
      <Button size="md" type="submit">
        Apply filters
      </Button>
      {error && <FormMessage role="alert">{error}</FormMessage>}
    </form>
  )
}
