import { CircleAlert } from 'lucide-react'
import { Button } from './Button'
import { classNames } from './classNames'
import './ReadFailure.css'
import { useFocusBefore } from './useFocusBefore'

interface ReadFailureProps {
  text: string
  /** "danger" for what somebody did in vain. What could not be read is tried again by itself: that stays quiet. */
  tone?: 'quiet' | 'danger'
  /** Stands in the middle of a place that has nothing else to show. */
  isAlone?: boolean
  retry?: string
  /** Says what is tried again, where the button alone says too little. */
  retryName?: string
  isRetrying?: boolean
  /** Absent where asking again is of no use. */
  onRetry?(): void
}

/** Why something could not be read, and the way to try again at once. It looks the same on every page. */
export function ReadFailure({ text, tone = 'quiet', isAlone, ...props }: ReadFailureProps) {
  const { retry = 'Retry', retryName, isRetrying, onRetry } = props
  return (
    <div
      className={classNames(
        'read-failure',
        `read-failure--${tone}`,
        isAlone && 'read-failure--alone',
      )}
      role="alert"
      onFocus={useFocusBefore()}
    >
      <CircleAlert aria-hidden="true" />
      <p>{text}</p>
      {onRetry && (
        <Button size="sm" aria-label={retryName} loading={isRetrying} onClick={onRetry}>
          {retry}
        </Button>
      )}
    </div>
  )
}
