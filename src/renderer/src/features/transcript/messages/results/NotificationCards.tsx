/*
 * Renders the notifications of a message as a deck in which one card is visible and the rest are
 * hidden but mounted. Each card combines three sources to decide what it says and whether undo is
 * possible: the status passed in, the time since creation, and the course of its own undo request.
 * The deck owns only the chosen position and hands its navigation to the active card, which places
 * it before the undo action.
 */
import { Bell, ChevronLeft, ChevronRight, Undo2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import { DAY_YEAR_AND_TIME } from '@renderer/kit/lib/dateAndTime'
import { localFormat } from '@renderer/kit/lib/localFormat'
import { renderNotificationBody, type WikiLinkClick } from '@renderer/features/markdown'
import { formatLoomwellError, isConflict } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import type { NotificationSent } from '../../activities/turnOutcomes'
import { MessageAction } from '../MessageAction'
import './NotificationCards.css'

const NOTIFICATION_UNDO_WINDOW_MS = 300_000

/** What became of a notification after it was sent. */
export interface NotificationStatus {
  read?: boolean
  retracted?: boolean
}

interface NotificationSentCardProps {
  notification: NotificationSent
  status?: NotificationStatus
  onWikiLinkClick?: WikiLinkClick
  /** Stands before the card's own action. */
  children?: ReactNode
}

/** A notification that an agent sent for the user, who may take it back for a while. */
function NotificationSentCard({
  notification: { notificationId, recipientName, createdAt, scheduledFor, body, priority },
  status = {},
  onWikiLinkClick,
  children,
}: NotificationSentCardProps) {
  const undo = useUndo(notificationId)
  const undoClosesAt = Date.parse(createdAt) + NOTIFICATION_UNDO_WINDOW_MS
  // The deadline is creation plus five minutes: sent at 10:00:00, undo ends at 10:05:00. A
  // creation time that cannot be parsed gives NaN, which is turned into null so that no deadline
  // applies.
  const isTooLate = useHasPassed(Number.isNaN(undoClosesAt) ? null : undoClosesAt)
  // Either source is enough: the status may tell of a retraction made elsewhere, while the local
  // state shows this card's own success without waiting for a new status.
  const isRetracted = status.retracted || undo.state === 'done'
  // A failed attempt that was not refused leaves undo available, since the state then returns to
  // idle.
  const canUndo = !status.read && !isTooLate && undo.state !== 'refused'
  const text = renderNotificationBody(body, onWikiLinkClick)
  const name = <b>{recipientName}</b>

  let label = `Notification sent to ${recipientName}`
  let line: ReactNode = <>Notification sent to {name}</>
  // Retraction is tested before the schedule, so a cancelled scheduled notification reads as
  // retracted and loses its time, its body and its button.
  if (isRetracted) {
    label = 'Notification retracted'
    line = <>Notification to {name} retracted</>
  } else if (scheduledFor) {
    label = `Notification scheduled for ${recipientName}`
    line = <>Notification scheduled for {name}</>
  }

  // Once read, an ordinary notification swaps its button for a "Read" pill. A scheduled one keeps
  // the button, disabled with a reason, and shows its time instead of the pill.
  return (
    <section
      className={classNames(
        'notification-sent',
        priority === 'high' && 'notification-sent--priority',
      )}
      aria-label={label}
    >
      <Bell aria-hidden />
      <p className="notification-sent-line">
        {line}
        {!isRetracted && scheduledFor && (
          <StatusPill>{formatScheduledTime(scheduledFor)}</StatusPill>
        )}
        {!isRetracted && !scheduledFor && status.read && <StatusPill>Read</StatusPill>}
      </p>
      <div className="notification-sent-actions">
        {children}
        {!isRetracted && (scheduledFor || !status.read) && (
          <MessageAction
            name={scheduledFor ? 'Cancel this scheduled notification' : 'Retract this notification'}
            disabled={!canUndo && tooLateText(scheduledFor)}
            waiting={undo.state === 'working'}
            onClick={undo.run}
          >
            <Undo2 />
          </MessageAction>
        )}
      </div>
      {!isRetracted && text && <p className="notification-sent-body">“{text}”</p>}
      {undo.failure && !isRetracted && (
        <p role="alert" className="notification-sent-failure">
          {undo.failure}
        </p>
      )}
    </section>
  )
}

const tooLateText = (scheduledFor: string | null): string =>
  scheduledFor ? 'Already cancelled or delivered' : 'Undo window has closed'

/**
 * The course runs from idle to working, then to done or refused, or back to idle when the attempt
 * may be repeated.
 */
type UndoState = 'idle' | 'working' | 'done' | 'refused'

/** Only the deployment's refusal is final; whatever else fails can be tried again. */
function useUndo(notificationId: string) {
  const connection = useConnection()
  const [state, setState] = useState<UndoState>('idle')
  const [failure, setFailure] = useState<string>()

  async function run() {
    if (!connection) return
    setState('working')
    // The message of an earlier attempt is cleared first, so a retry that succeeds or is refused
    // does not leave it standing.
    setFailure(undefined)
    try {
      await connection.transport.runCommand('notifications.retract', { id: notificationId })
      setState('done')
    } catch (error) {
      // A conflict stores no failure text, because the refused state disables the button and that
      // carries the explanation. Other errors, such as a lost connection, show their message and
      // leave the button usable.
      const isRefused = isConflict(error)
      setState(isRefused ? 'refused' : 'idle')
      if (!isRefused) setFailure(formatLoomwellError(error))
    }
  }
  return { state, failure, run }
}

const scheduledTime = localFormat({ ...DAY_YEAR_AND_TIME, hour12: true })

function formatScheduledTime(time: string): string {
  const date = new Date(time)
  // A time that cannot be parsed is shown as it came, because formatting an invalid date would
  // throw and take the card down.
  return Number.isNaN(date.getTime()) ? time : scheduledTime.format(date)
}

interface NotificationSentCardDeckProps {
  notifications: readonly NotificationSent[]
  statuses?: ReadonlyMap<string, NotificationStatus>
  onWikiLinkClick?: WikiLinkClick
}

/** The notifications of one message, one at a time. */
export function NotificationSentCardDeck({
  notifications,
  statuses,
  onWikiLinkClick,
}: NotificationSentCardDeckProps) {
  const [chosen, setChosen] = useState(0)
  const count = notifications.length
  // The choice is clamped on each render because the list can shrink. With the third card chosen
  // (2) and one notification left, min(2, 0) gives 0. The buttons step from this clamped value,
  // not from the stored one, so the first press after shrinking already moves.
  const active = Math.max(0, Math.min(chosen, count - 1))
  if (count === 0) return null
  const navigation = count > 1 && (
    <div className="notification-deck-navigation" role="group" aria-label="Notification navigation">
      <MessageAction
        name="Previous notification"
        disabled={active === 0 && 'This is the first one.'}
        onClick={() => setChosen(active - 1)}
      >
        <ChevronLeft />
      </MessageAction>
      <span aria-live="polite">
        {active + 1}/{count}
      </span>
      <MessageAction
        name="Next notification"
        disabled={active === count - 1 && 'This is the last one.'}
        onClick={() => setChosen(active + 1)}
      >
        <ChevronRight />
      </MessageAction>
    </div>
  )
  // Undo state lives inside each card, so unmounting the inactive ones would forget a retraction
  // or a refusal. The key ties that state to the notification rather than to its position, which
  // requires ids to be unique within the deck.
  return notifications.map((notification, at) => (
    // The others stay, with what was done to them.
    <div
      key={notification.notificationId}
      className="notification-deck-entry"
      hidden={at !== active}
    >
      <NotificationSentCard
        notification={notification}
        status={statuses?.get(notification.notificationId)}
        onWikiLinkClick={onWikiLinkClick}
      >
        {at === active && navigation}
      </NotificationSentCard>
    </div>
  ))
}
