import { type ReactNode, useId } from 'react'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import type { ToolRow } from './toolRows'

interface SwitchRowProps {
  row: ToolRow
  /** Whether the deployment has said what it offers. */
  isKnown: boolean
  onChange(isOn: boolean): void
  children?: ReactNode
}

const UNKNOWN = 'Nobody knows yet whether this deployment offers it.'

/** Something that a step may use or not, and below it what has to be said of its use. */
export function SwitchRow({ row, isKnown, onChange, children }: SwitchRowProps) {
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
        disabled={isUnavailable && !isOn && (isKnown ? description || UNKNOWN : UNKNOWN)}
        onChange={onChange}
      />
      {children}
    </div>
  )
}
