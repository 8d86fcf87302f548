import { type ReactNode, useId } from 'react'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import type { ToolRow } from './toolRows'

interface SwitchRowProps {
  row: ToolRow
  onChange(isOn: boolean): void
  children?: ReactNode
}

/** Something that a step may use or not, and below it what has to be said of its use. */
export function SwitchRow({ row, onChange, children }: SwitchRowProps) {
  const id = useId()
  const { description, isOn, label, obstacle } = row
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
        disabled={!isOn && obstacle}
        onChange={onChange}
      />
      {children}
    </div>
  )
}
