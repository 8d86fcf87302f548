import type { ReactNode } from 'react'
import './CheckBox.css'

interface CheckBoxProps {
  checked: boolean
  disabled?: boolean
  'aria-describedby'?: string
  onChange(checked: boolean): void
  /** What a tick says. */
  children: ReactNode
}

export const CheckBox = ({ onChange, children, ...input }: CheckBoxProps) => (
  <label className="check-box">
    <input {...input} type="checkbox" onChange={({ target }) => onChange(target.checked)} />
    <span>{children}</span>
  </label>
)
