import { type ReactNode, useId } from 'react'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import type { ToolRow } from './toolRows'

interface SwitchRowProps {
  row: ToolRow
  disabled: boolean
  onChange(isOn: boolean): void
  children?: ReactNode
}

/** Something that a step may use or not, and below it what has to be said of its use. */
export function SwitchRow({ row, disabled, onChange, children }: SwitchRowProps) {
  const id = useId()
  const { description, isOn, isUnavailable, label } = row
  return (
    <div className="tool-row">
      <div>
        <b>{label}</b>
        {description && <p id={id}>{description}</p>}
      </div>
      <SlideToggle
        label={label}
        className="slide-toggle--ink"
        aria-describedby={description ? id : undefined}
        checked={isOn}
        disabled={disabled || (isUnavailable && !isOn)}
        onChange={onChange}
      />
      {children}
    </div>
  )
}
