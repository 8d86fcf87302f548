/*
 * Puts a text input into a setting row and ties label, help and error to it by ids made from one
 * generated id. The caller holds the value and gets each new text, not the event.
 */
import { type ComponentProps, type ReactNode, useId } from 'react'
import { FormMessage } from '../controls/FormMessage'
import { SettingRow } from './SettingRow'

/**
 * The row sets the omitted attributes itself, after spreading the rest, so a caller can change
 * `autoComplete` but not the ids.
 */
export interface FieldRowProps extends Omit<
  ComponentProps<'input'>,
  'aria-describedby' | 'aria-invalid' | 'className' | 'id' | 'onChange' | 'value'
> {
  label: string
  help?: ReactNode
  /** Why it cannot be saved like this. */
  error?: string | false
  value: string
  onChange(value: string): void
}

/** A setting that people type. */
export function FieldRow({ label, help, error, onChange, ...input }: FieldRowProps) {
  const id = useId()
  // Holds only the ids of notes that are rendered; with neither help nor error it is empty, and
  // the attribute is left out.
  const notes = [help && `${id}-help`, error && `${id}-error`].filter(Boolean).join(' ')
  return (
    <SettingRow
      label={label}
      htmlFor={id}
      help={help && <span id={`${id}-help`}>{help}</span>}
      hasField
    >
      <div className="setting-row-field">
        <input
          autoComplete="off"
          {...input}
          id={id}
          className="text-input text-input--md"
          aria-describedby={notes || undefined}
          aria-invalid={error ? true : undefined}
          onChange={({ target }) => onChange(target.value)}
        />
        {error && <FormMessage id={`${id}-error`}>{error}</FormMessage>}
      </div>
    </SettingRow>
  )
}
