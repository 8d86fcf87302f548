import { classNames } from '@renderer/kit/controls/classNames'
import './RecordingMeter.css'

export interface RecordingMeterProps {
  /** In pixels, from left to right. */
  heights: readonly number[]
  className?: string
}

/** Bars that move with a voice. */
export const RecordingMeter = ({ heights, className }: RecordingMeterProps) => (
  <span className={classNames('recording-meter', className)} aria-hidden="true">
    {heights.map((height, place) => (
      <i key={place} style={{ height }} />
    ))}
  </span>
)
