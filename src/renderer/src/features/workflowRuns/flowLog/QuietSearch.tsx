/*
 * Renders a controlled search field that keeps no text of its own: an edit goes to the caller and
 * shows once it comes back as the value. Typing ends at 128 characters.
 */
import { Search } from 'lucide-react'

interface QuietSearchProps {
  label: string
  placeholder: string
  value: string
  onChange(value: string): void
}

/** Stands in a bar of tabs: without a frame. */
export const QuietSearch = ({ label, placeholder, value, onChange }: QuietSearchProps) => (
  <label className="quiet-search">
    <span className="visually-hidden">{label}</span>
    <Search />
    <input
      type="text"
      autoComplete="off"
      maxLength={128}
      placeholder={placeholder}
      spellCheck={false}
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  </label>
)
