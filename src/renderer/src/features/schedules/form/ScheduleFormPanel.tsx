/*
 * Shows the form for a new schedule or an existing one and saves it. `useScheduleForm` supplies
 * what is typed and the stored form, and an edit sends just the changes between them. The saving
 * is kept per connection and schedule id outside the component, so it goes on when the panel
 * unmounts. A new schedule goes through `createNewScheduleSaver`, which can find it again if the
 * answer was lost. After success the draft is forgotten, and the parent hears of it through
 * `onSaved` or `onClose`.
 */
import { type FormEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import { TextArea, TextField } from '@renderer/kit/controls/TextField'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { createSaving } from '@renderer/kit/lib/createSaving'
import {
  createScheduleClient,
  type Schedule,
} from '@renderer/services/loomwell/schedules/scheduleClient'
import type { Connection } from '@renderer/services/session/connection'
import { onePerName } from '@renderer/services/session/onePerConnection'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { createNewScheduleSaver } from './createNewScheduleSaver'
import { RecurrenceFields } from './RecurrenceFields'
import { changesOf, isRetimed, problemOf } from './scheduleForm'
import './ScheduleFormPanel.css'
import { useScheduleForm } from './useScheduleForm'

const KINDS = [
  { value: 'one_shot', label: 'One-shot' },
  { value: 'recurring', label: 'Recurring' },
] as const
const MAX_TITLE_LENGTH = 255

/** Whoever leaves a form while it is saved and opens it again finds it so, and can't send it a second time. */
const savingOf = onePerName(({ clock }) => createSaving(clock))

interface ScheduleFormPanelProps {
  connection: Connection
  /** Null for a new one. It stays the one that is edited, whatever is chosen in the list. */
  schedule: Schedule | null
  defaultTimezone: string
  /** People may have turned to something else meanwhile. */
  onSaved(schedule: Schedule, isShown: boolean): void
  /**
   * Called on cancelling, after submitting an edit without changes, and when a save ends that was
   * already running as the panel opened.
   */
  onClose(): void
}

/**
 * The page gives this a key made of the schedule's id, so what is fixed on mounting, such as
 * `wasSaving`, never carries over to another schedule.
 */
export function ScheduleFormPanel(props: ScheduleFormPanelProps) {
  const { connection, schedule, defaultTimezone, onSaved, onClose } = props
  const { stored, form, ...typed } = useScheduleForm(connection, schedule, defaultTimezone)
  const { save, isSaving, error, setError } = useDeploymentSaving(
    'Schedule',
    {},
    savingOf(connection, schedule?.id ?? 'new'),
  )
  // Opened while it is saved, it closes with that.
  const [wasSaving] = useState(isSaving)
  // An effect event, so that a new `onClose` from the parent's render doesn't run the effect
  // again.
  const close = useEffectEvent(onClose)
  // The `submit` that began such a save belongs to an earlier mount, so this one has to notice the
  // end by itself. If the save failed, the panel stays open with the error.
  useEffect(() => {
    if (wasSaving && !isSaving && !error) close()
  }, [wasSaving, isSaving, error])
  // React sets this to null on unmounting, by which `submit` learns after its wait whether the
  // form is still shown.
  const panel = useRef<HTMLDivElement>(null)
  const hintId = useId()
  useFocusReturn(() => document.querySelector<HTMLElement>('.schedule-detail button'))
  // Has to come after the hooks above, which must run in the same order on each render.
  if (!form) return null

  /** What is typed while the form is saved would go with it. */
  const change = isSaving ? () => {} : typed.change
  const { title, prompt, kind, when, recurrence, timezone } = form
  const isUntimed = kind === 'one_shot' && !when.trim()
  // A new one-shot schedule can't do without a time. For an existing one an empty time is accepted
  // as long as `isRetimed` is false, so its title can be corrected alone.
  const needsTime = !schedule || isRetimed(form, stored)
  // The first gap wins: with a blank title and no instructions it is 'Enter a title first.' The
  // text also goes to the submit button as its `disabled` value, and false means that nothing is
  // missing.
  const missing =
    (!title.trim() && 'Enter a title first.') ||
    (!prompt.trim() && 'Say what the agent should do.') ||
    (isUntimed && needsTime && 'Choose a time first.')
  const hint = timezone && (
    <span id={hintId} className="field-hint">
      Times are in {timezone}
    </span>
  )

  async function submit(event: FormEvent) {
    event.preventDefault()
    // Checked here too, because a title of mere spaces satisfies the browser's `required` but not
    // `trim`.
    if (!form || missing) return
    // Only an edit has a stored form to be measured against. A problem is shown without any
    // request being sent.
    const problem = problemOf(form, schedule ? stored : undefined)
    if (problem) return setError(problem)
    const changes = changesOf(form, stored)
    // `save` tells just whether it succeeded, so the callbacks below leave the schedule here.
    let saved: Schedule | undefined
    const update = async (id: string, signal: AbortSignal) => {
      saved = await createScheduleClient(connection.transport).updateSchedule(id, changes, signal)
    }
    const saver = createNewScheduleSaver(connection)
    const create = async (signal: AbortSignal) => {
      saved = await saver.save(form, signal)
    }
    // For a create whose answer was lost. It also fills `saved`, so that `onSaved` gets the
    // schedule although the request itself returned none.
    const hasArrived = async (signal: AbortSignal) => {
      saved = await saver.findSaved(form, signal)
      return saved !== undefined
    }
    // An edit that changes nothing counts as saved without a request. `saved` then stays
    // undefined, and the form closes through `onClose`.
    const isUnchanged = schedule && Object.keys(changes).length === 0
    const isSaved =
      isUnchanged ||
      (schedule
        ? await save((signal) => update(schedule.id, signal))
        : await save(create, { hasArrived }))
    // After a failure nothing is forgotten, so people can correct the form and submit it again.
    if (!isSaved) return
    typed.forget()
    // False for a form that was left meanwhile: the page then refreshes its list and doesn't
    // navigate.
    if (saved) onSaved(saved, panel.current !== null)
    else onClose()
  }

  return (
    <div className="schedule-form" ref={panel}>
      <form aria-label="Schedule form" onSubmit={(event) => void submit(event)}>
        <h2>{schedule ? 'Edit schedule' : 'New schedule'}</h2>
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <TextField
          label="Title"
          fieldSize="lg"
          placeholder="Morning email summary"
          autoComplete="off"
          autoFocus
          required
          maxLength={MAX_TITLE_LENGTH}
          value={title}
          readOnly={isSaving}
          onChange={({ target }) => change({ title: target.value })}
        />
        <TextArea
          label="Instructions"
          fieldSize="lg"
          placeholder="Read my new emails and summarize anything important."
          rows={4}
          required
          value={prompt}
          readOnly={isSaving}
          onChange={({ target }) => change({ prompt: target.value })}
        />
        <div className="field">
          <span className="field-label">Cadence</span>
          <SegmentedControl
            ariaLabel="Cadence"
            appearance="joined"
            size="sm"
            options={KINDS}
            value={kind}
            onChange={(next) => change({ kind: next })}
          />
        </div>
        {kind === 'one_shot' ? (
          <TextField
            label="When"
            fieldSize="lg"
            type="datetime-local"
            className="schedule-when"
            required={needsTime}
            hint={timezone && `Times are in ${timezone}`}
            value={when}
            readOnly={isSaving}
            onChange={({ target }) => change({ when: target.value })}
          />
        ) : (
          <RecurrenceFields
            value={recurrence}
            onChange={(next) => change({ recurrence: next })}
            hint={hint}
            hintId={hintId}
          />
        )}
        <footer>
          <Button type="submit" variant="primary" size="md" loading={isSaving} disabled={missing}>
            {schedule ? 'Save changes' : 'Create schedule'}
          </Button>
          <Button
            variant="ghost"
            size="md"
            waiting={isSaving}
            onClick={() => {
              typed.forget()
              // The saving behind this error is kept for the connection and not for the panel, so
              // it is cleared before leaving.
              setError('')
              onClose()
            }}
          >
            Cancel
          </Button>
        </footer>
      </form>
    </div>
  )
}
