import { classNames } from '@renderer/kit/controls/classNames'
import { TypingDots } from '@renderer/kit/controls/TypingDots'
import { useClock } from '@renderer/kit/controls/useClock'
import { liveVisibleActivities } from '../activities/activityRows'
import type { LiveActivity } from '../activities/liveActivity'
import { STATE_MESSAGES } from '../activities/localOperations'
import { liveProgressLabel } from '../activities/progressLabel'
import type { LiveTurnPhase } from '../chatMessage'
import './LiveStatus.css'
import { isRetryCountdown, retryCountdownMessage } from './retryCountdown'

/**
 * The last line of a running turn: what happens now. A dot says that nothing does until the user decides. It changes
 * too often to be read out: `SpokenAnswer` says what matters.
 */
export function LiveStatus({ label: text }: { label: string }) {
  const label = text.replace(/(?:\.\.\.|…)$/, '')
  const isForUser = label === STATE_MESSAGES.awaiting_approval
  return (
    <div
      className={classNames('live-status', isForUser && 'live-status--for-user')}
      role="status"
      aria-live="off"
      aria-label={label}
    >
      <span className="live-status-label">{label}</span>
      {!isForUser && <TypingDots />}
    </div>
  )
}

interface LiveProgressProps {
  activities?: readonly LiveActivity[]
  phase?: LiveTurnPhase
  /** What is more important than what the agent does. */
  note?: string
}

/** Says what the agent does, and counts down the seconds until it tries again. */
export function LiveProgress({ activities, phase, note }: LiveProgressProps) {
  const visible = liveVisibleActivities(activities)
  const latest = visible.at(-1)
  const isCounting = latest !== undefined && isRetryCountdown(latest)
  const nowMs = useClock(isCounting)
  const shown = isCounting
    ? visible.with(-1, { ...latest, message: retryCountdownMessage(latest, nowMs) })
    : visible
  return <LiveStatus label={note || liveProgressLabel(shown, phase)} />
}
