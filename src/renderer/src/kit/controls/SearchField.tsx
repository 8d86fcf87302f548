import { Search } from 'lucide-react'
import { classNames } from './classNames'
import './SearchField.css'

const MAX_LENGTH = 128

export interface SearchFieldProps {
  value: string
  onChange: (value: string) => void
  label: string
  placeholder?: string
  className?: string
  autoFocus?: boolean
}

export function SearchField({
  value,
  onChange,
  label,
  placeholder = label,
  className,
  autoFocus,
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
        maxLength={MAX_LENGTH}
        placeholder={placeholder}
        spellCheck={false}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </label>
  )
}
