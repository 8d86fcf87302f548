import type { CSSProperties } from 'react'
import { classNames } from './classNames'
import { pressable, type Pressable } from './pressable'
import './SlideToggle.css'

/** Pixels; what is left out keeps the usual look. */
interface SlideToggleSize {
  width?: number
  height?: number
  thumbSize?: number
  radius?: number
  thumbRadius?: number
  inset?: number
}

export interface SlideToggleProps extends Pressable {
  checked: boolean
  /** Two of them say what a press does while it is off, and while it is on. */
  label: string | readonly [off: string, on: string]
  /** Gets the opposite of `checked`. */
  onChange: (checked: boolean) => void
  size?: SlideToggleSize
  className?: string
  'aria-describedby'?: string
}

export function SlideToggle({
  checked,
  label,
  onChange,
  disabled,
  waiting,
  size,
  className,
  'aria-describedby': describedBy,
}: SlideToggleProps) {
  const isAction = typeof label !== 'string'
  return (
    <button
      type="button"
      className={classNames('slide-toggle', checked && 'slide-toggle--on', className)}
      style={size && sizeVariables(size)}
      // "Disable this, pressed" would mean the opposite.
      aria-pressed={isAction ? undefined : checked}
      aria-description={isAction ? (checked ? 'On' : 'Off') : undefined}
      aria-label={isAction ? label[checked ? 1 : 0] : label}
      aria-describedby={describedBy}
      onClick={() => onChange(!checked)}
      {...pressable({ disabled, waiting })}
    >
      <span className="slide-toggle-thumb" />
    </button>
  )
}

function sizeVariables(size: SlideToggleSize): CSSProperties {
  const pixels = (value: number | undefined) => (value === undefined ? undefined : `${value}px`)
  return {
    '--toggle-width': pixels(size.width),
    '--toggle-height': pixels(size.height),
    '--toggle-thumb': pixels(size.thumbSize),
    '--toggle-radius': pixels(size.radius),
    '--toggle-thumb-radius': pixels(size.thumbRadius),
    '--toggle-inset': pixels(size.inset),
  }
}
