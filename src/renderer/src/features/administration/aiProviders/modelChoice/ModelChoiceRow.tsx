/*
 * Renders one numbered choice: a model, a reason and a remove button. The row is controlled by its
 * parent, so every edit sends a complete new row through onChange and the new values come back as
 * props. Nothing is saved from here.
 */
import { X } from 'lucide-react'
import { useId } from 'react'
import { ComboBox } from '@renderer/kit/controls/ComboBox'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { modelKey, type ModelOption, selectionOf } from '../modelOptions'
import { type ChoiceRow, LONGEST_REASON } from './choiceForm'

interface ModelChoiceRowProps {
  /** Of the field with the model. */
  fieldId: string
  /**
   * Its id must survive edits, because the parent finds the row to replace by it.
   */
  row: ChoiceRow
  /** Counts from one. */
  number: number
  options: readonly ModelOption[]
  isSaving: boolean
  onChange(row: ChoiceRow): void
  onRemove(): void
}

/** A model, and the requests that it is good for. */
export function ModelChoiceRow(props: ModelChoiceRowProps) {
  const { fieldId, row, number, options, isSaving, onChange, onRemove } = props
  // Links the text area to its character count, separately for each row.
  const id = useId()
  const { chosen, reason } = row
  // Undefined both for a row with no model yet and for a model that is no longer offered. The
  // field is blank either way, but the second case also prints the stored model name with
  // "unavailable".
  const shown = options.find(({ value }) => value === modelKey(chosen))

  function choose(key: string) {
    // A key that matches no option is ignored, so the stored choice is not overwritten by an empty
    // one. A match replaces the model and keeps the id and the reason.
    const option = options.find(({ value }) => value === key)
    if (option) onChange({ ...row, chosen: selectionOf(option) })
  }
  return (
    <li className="model-choice">
      <span aria-hidden="true">{number}</span>
      <div className="model-choice-model">
        <ComboBox
          stacked
          id={fieldId}
          ariaLabel={`Model choice ${number}`}
          placeholder="Choose a model"
          options={options}
          value={shown?.value ?? ''}
          waiting={isSaving}
          onChange={choose}
        />
        {!shown && chosen.model && <FormMessage>{chosen.model} · unavailable</FormMessage>}
      </div>
      <div className="model-choice-reason">
        <textarea
          className="text-input text-input--md text-input--area"
          aria-label={`Reason ${number}`}
          aria-describedby={`${id}-count`}
          placeholder="Reason"
          rows={2}
          maxLength={LONGEST_REASON}
          readOnly={isSaving}
          value={reason}
          onChange={({ target }) => onChange({ ...row, reason: target.value })}
        />
        <small id={`${id}-count`}>
          {reason.length}/{LONGEST_REASON}
        </small>
      </div>
      <IconButton
        variant="borderless"
        size="sm"
        aria-label={`Remove choice ${number}`}
        title={`Remove choice ${number}`}
        waiting={isSaving}
        onClick={onRemove}
      >
        <X />
      </IconButton>
    </li>
  )
}
