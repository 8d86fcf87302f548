/*
 * Draws a button that shows an icon while idle, and a mark with hidden text while recording. The
 * icon is hidden from screen readers, so an idle button needs its name from the caller's
 * attributes.
 */
import type { ComponentProps } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { pressable } from '@renderer/kit/controls/pressable'
import './RecordingControl.css'

/**
 * Callers pass waiting instead of disabled. What pressable makes of it is spread last and so wins
 * over the caller's attributes.
 */
export interface RecordingControlProps extends Omit<ComponentProps<'button'>, 'disabled'> {
  recording?: boolean
  waiting?: boolean
}

/** Starts a recording, or ends the one that runs. */
export const RecordingControl = ({
  recording = false,
  className,
  waiting,
  ...attributes
}: RecordingControlProps) => (
  <button
    {...attributes}
    type="button"
    className={classNames(
      'recording-control',
      recording && 'recording-control--recording',
      className,
    )}
    {...pressable({ waiting })}
  >
    {recording ? (
      <>
        <i aria-hidden="true" />
        <span className="visually-hidden">Stop recording</span>
      </>
    ) : (
      <svg viewBox="0 0 24 24" aria-hidden="true">
        <rect x="8.5" y="2" width="7" height="13" rx="3.5" />
        <path d="M5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v3.5M8.5 21.5h7" />
      </svg>
    )}
  </button>
)
