/*
 * Draws a one-line text input whose text belongs to the caller: typing and clearing both go out
 * through `onChange`, and what is shown changes when the new `value` comes back. The clear button
 * needs both a `clearLabel` and some text.
 */
import { Search, X } from 'lucide-react'
import { useRef } from 'react'
import { classNames } from './classNames'
import { IconButton } from './IconButton'
import './SearchField.css'

export interface SearchFieldProps {
  value: string
  onChange: (value: string) => void
  label: string
  placeholder?: string
  className?: string
  autoFocus?: boolean
  /**
   * Limits what can be typed, to 128 characters by default; a longer `value` from the caller is
   * not cut.
   */
  maxLength?: number
  /** Names a button that empties the field. Without it there is none. */
  clearLabel?: string
}

export function SearchField({
  value,
  onChange,
  label,
  placeholder = label,
  className,
  autoFocus,
  maxLength = 128,
  clearLabel,
}: SearchFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  return (
    <div className={classNames('search-field', className)}>
      <Search />
      <input
        ref={field}
        className="text-input"
        type="text"
        autoComplete="off"
        autoFocus={autoFocus}
        aria-label={label}
        maxLength={maxLength}
        placeholder={placeholder}
        spellCheck={false}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      {clearLabel && value && (
        <IconButton
          size="xs"
          variant="borderless"
          aria-label={clearLabel}
          title={clearLabel}
          onClick={() => {
            // An empty value takes this button away and its focus with it, so the focus moves on
            // to the input.
            onChange('')
            field.current?.focus()
          }}
        >
          <X />
        </IconButton>
      )}
    </div>
  )
}
