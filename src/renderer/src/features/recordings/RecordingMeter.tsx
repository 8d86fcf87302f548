import './RecordingMeter.css'

export interface RecordingMeterProps {
  /** In pixels, from left to right. */
  heights: readonly number[]
}

/** Bars that move with a voice. */
export const RecordingMeter = ({ heights }: RecordingMeterProps) => (
  <span className="recording-meter" aria-hidden="true">
    {heights.map((height, place) => (
      <i key={place} style={{ height }} />
    ))}
  </span>
)
