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
  label: string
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
  return (
    <button
      type="button"
      className={classNames('slide-toggle', className)}
      style={size && sizeVariables(size)}
      aria-pressed={checked}
      aria-label={label}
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
