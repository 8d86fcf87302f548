import { Bell } from 'lucide-react'
import { type MouseEvent, memo, useId } from 'react'
import {
  MarkdownMessage,
  renderNotificationBody,
  type WikiLinkClick,
} from '@renderer/features/markdown'
import { Button, buttonClassName } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { Link } from '@renderer/kit/router/Router'
import { type InboxNotification, isResultNotice } from '../notification'
import { notificationLabel } from './timeline'

export type OpenNotification = (notification: InboxNotification, event: MouseEvent) => void

interface NotificationCardProps {
  notification: InboxNotification
  /** "12m ago" */
  age: string
  userId?: string
  /** What it leads to stands beside the list. */
  isOpen: boolean
  isMarking: boolean
  onOpen: OpenNotification
  onMarkRead: (id: string) => void
  onWikiLinkClick: WikiLinkClick
}

const isInteractive = (target: EventTarget) =>
  target instanceof Element && target.closest('button, input, textarea, select, a, form') !== null

export const NotificationCard = memo(function NotificationCard({
  notification,
  age,
  userId,
  isOpen,
  isMarking,
  onOpen,
  onMarkRead,
  onWikiLinkClick,
}: NotificationCardProps) {
  const { id, createdAt, readAt, isPriority, origin, run, conversationId, documentPath } =
    notification
  const nameId = useId()
  const bodyId = useId()
  const isUnread = readAt === null
  const isPlainRun = run !== null && !isResultNotice(notification)
  const isLinked = Boolean(conversationId || run || documentPath)
  const canOpen = isLinked && !isPlainRun
  const label = notificationLabel(notification, userId)

  return (
    <article
      data-notification={id}
      aria-labelledby={nameId}
      className={classNames(
        'notification',
        isUnread ? 'notification--unread' : 'notification--read',
        isPriority && 'notification--priority',
        canOpen && 'notification--linked',
        isOpen && 'notification--open',
      )}
      // The pointer may press anywhere beside the controls; the keyboard finds the button with its name.
      onClick={(event) => isPlainRun || isInteractive(event.target) || onOpen(notification, event)}
    >
      <Bell aria-hidden="true" />
      <div className="notification-meta">
        {canOpen ? (
          <button
            id={nameId}
            type="button"
            data-list-entry=""
            className="notification-name"
            aria-pressed={isOpen}
            aria-describedby={bodyId}
            onClick={(event) => onOpen(notification, event)}
          >
            {label}
          </button>
        ) : (
          <b id={nameId} className="notification-name">
            {label}
          </b>
        )}
        {age && (
          <span>
            {'· '}
            <time dateTime={createdAt}>{age}</time>
          </span>
        )}
        {isUnread && (
          <span className="notification-state">
            <i className="notification-dot" role="img" aria-label="Unread" />
            <Button
              variant="ghost"
              size="xs"
              aria-describedby={nameId}
              waiting={isMarking}
              onClick={() => onMarkRead(id)}
            >
              {isMarking ? 'Marking…' : 'Mark read'}
            </Button>
          </span>
        )}
      </div>
      <NotificationBody {...{ id: bodyId, notification, onWikiLinkClick }} />
      {isPlainRun && (
        <div className="notification-actions">
          <Button
            aria-label={['Open Workflow Run', run.title].filter(Boolean).join(': ')}
            onClick={(event) => onOpen(notification, event)}
          >
            Open Workflow Run
          </Button>
        </div>
      )}
      {origin === 'calendar' && <MeetingActions {...notification} />}
    </article>
  )
})

function NotificationBody({
  id,
  notification,
  onWikiLinkClick,
}: Pick<NotificationCardProps, 'notification' | 'onWikiLinkClick'> & { id: string }) {
  const { body, origin } = notification
  const isWhole = origin === 'schedule' || isResultNotice(notification)
  return (
    <div id={id} className="notification-body">
      {isWhole ? (
        <MarkdownMessage
          text={body}
          disablePrivateWikiLinkActions
          onWikiLinkClick={onWikiLinkClick}
        />
      ) : (
        renderNotificationBody(body, onWikiLinkClick)
      )}
    </div>
  )
}

function MeetingActions({ meeting }: InboxNotification) {
  if (!meeting) return null
  return (
    <div className="notification-actions">
      <Link to="/calendar" className={buttonClassName()}>
        Open Calendar
      </Link>
      {meeting.joinUrl && (
        <a
          className={buttonClassName()}
          href={meeting.joinUrl}
          target="_blank"
          rel="noopener noreferrer"
        >
          Join meeting
        </a>
      )}
    </div>
  )
}
