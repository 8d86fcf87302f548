import { Search } from 'lucide-react'
import { classNames } from './classNames'
import './SearchField.css'

export interface SearchFieldProps {
  value: string
  onChange: (value: string) => void
  label: string
  placeholder?: string
  className?: string
  autoFocus?: boolean
  maxLength?: number
}

export function SearchField({
  value,
  onChange,
  label,
  placeholder = label,
  className,
  autoFocus,
  maxLength = 128,
}: SearchFieldProps) {
  return (
    <label className={classNames('search-field', className)}>
      <span className="visually-hidden">{label}</span>
      <Search />
      <input
        className="text-input"
        type="text"
        autoComplete="off"
        autoFocus={autoFocus}
        maxLength={maxLength}
        placeholder={placeholder}
        spellCheck={false}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </label>
  )
}
