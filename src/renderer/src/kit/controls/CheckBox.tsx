/*
 * Draws a native checkbox inside its label, so that pressing the words ticks it too, and reports
 * the new state as a plain boolean.
 */
import type { ReactNode } from 'react'
import { pressable, type Pressable } from './pressable'
import './CheckBox.css'

interface CheckBoxProps extends Pressable {
  checked: boolean
  'aria-describedby'?: string
  onChange(checked: boolean): void
  /** What a tick says. */
  children: ReactNode
}

/**
 * The result of `pressable` is spread last, so it overrides props of the same name.
 */
export const CheckBox = ({ disabled, waiting, onChange, children, ...input }: CheckBoxProps) => (
  <label className="check-box">
    <input
      {...input}
      type="checkbox"
      onChange={({ target }) => onChange(target.checked)}
      {...pressable({ disabled, waiting })}
    />
    <span>{children}</span>
  </label>
)
