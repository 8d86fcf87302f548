/*
 * Edits for how many days recording audio is kept. The typed text is held apart from the stored
 * number, so that incomplete or wrong input can stand in the field until submit. Saving parses the
 * text, skips the call if the number is already stored, and shows an error below the field for bad
 * input or a failed save.
 */
import { type FormEvent, useId, useState } from 'react'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'

interface RetentionFieldProps {
  /**
   * The stored number. It fills the field at mount only; afterwards it serves to tell whether the
   * text differs.
   */
  days: number
  isUnread: boolean
  /**
   * While false the input is disabled and the button states why saving is not possible.
   */
  isKeepingAudio: boolean
  /** Returns whether it could be saved. */
  onSave(days: number): Promise<boolean>
}

/** Digits alone: no sign, fraction or exponent. */
export function parseDays(text: string): number | null {
  // "14" gives 14 and "007" gives 7. "-3", "1.5", "1e3" and an empty text fail the pattern and
  // become 0, which the next line refuses.
  const days = /^[0-9]+$/.test(text) ? Number(text) : 0
  // Also turns down a typed "0" and numbers above 9007199254740991, which could not be held
  // exactly.
  return days >= 1 && Number.isSafeInteger(days) ? days : null
}

export function RetentionField({ days, isUnread, isKeepingAudio, onSave }: RetentionFieldProps) {
  const id = useId()
  const [text, setText] = useState(String(days))
  const [error, setError] = useState('')
  // Compares numbers and not texts, so "030" counts as unchanged when 30 is stored.
  const isUnchanged = parseDays(text) === days

  // The form has `noValidate`, so the browser does not block a submit and the checks here decide.
  async function save(event: FormEvent) {
    event.preventDefault()
    const wanted = parseDays(text)
    if (wanted === null) return setError('Enter a positive whole number of days.')
    // An unchanged number returns before `onSave` is called. After a successful save there is
    // nothing to reset, as the new `days` from the parent makes the text count as unchanged.
    if (isUnchanged || (await onSave(wanted))) return
    setError('Could not save audio retention. Try again.')
  }

  return (
    <SettingRow
      label="Keep recording audio for (days)"
      htmlFor={id}
      help={
        <>
          Audio files stay on this device, never on remote servers, and are deleted after this
          period. Transcripts and summaries remain in the Recordings library. Automatic summaries
          may send transcript text to the selected backend.
        </>
      }
    >
      <form className="retention-form" noValidate onSubmit={(event) => void save(event)}>
        <input
          id={id}
          className="text-input text-input--md"
          type="number"
          min={1}
          step={1}
          value={text}
          disabled={isUnread || !isKeepingAudio}
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? `${id}-error` : undefined}
          onChange={({ target }) => {
            // A number input reports an empty string for text it cannot read as a number, and that
            // is then refused on submit.
            setText(target.value)
            // The error spoke of the former text, so it goes with the first edit.
            setError('')
          }}
        />
        <SaveButton
          type="submit"
          isSaving={false}
          isChanged={!isUnchanged || !isKeepingAudio}
          problem={!isKeepingAudio && 'Switch on “Keep recording audio” first.'}
        >
          Save
        </SaveButton>
        {error && (
          <FormMessage id={`${id}-error`} role="alert">
            {error}
          </FormMessage>
        )}
      </form>
    </SettingRow>
  )
}
