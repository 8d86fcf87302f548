import { type ReactNode, useId } from 'react'
import { SECRET_INPUT } from '../controls/SecretField'
import { SettingRow } from './SettingRow'

interface SecretRowProps {
  label: string
  help?: ReactNode
  /** Says whether one is stored: "Saved on server. Enter a new key to rotate it." */
  placeholder?: string
  disabled?: boolean
  /** While it is being sent: unlike with `disabled`, the focus stays. */
  readOnly?: boolean
  value: string
  onChange(value: string): void
}

/** A `SecretField` among the rows of a section. */
export function SecretRow({ label, help, onChange, ...input }: SecretRowProps) {
  const id = useId()
  return (
    <SettingRow
      label={label}
      htmlFor={id}
      help={help && <span id={`${id}-help`}>{help}</span>}
      hasField
    >
      <input
        {...input}
        {...SECRET_INPUT}
        id={id}
        className="text-input text-input--md"
        aria-describedby={help ? `${id}-help` : undefined}
        onChange={({ target }) => onChange(target.value)}
      />
    </SettingRow>
  )
}
