import { relativeTime } from '@shared/time/relativeTime'
import { Inbox } from 'lucide-react'
import { type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { WikiLinkClick } from '@renderer/features/markdown'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { useClock } from '@renderer/kit/controls/useClock'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { usePlatform } from '@renderer/services/session/platform'
import { wantsLessMotion } from '@renderer/kit/lib/wantsLessMotion'
import type { InboxList } from './createInboxList'
import { NotificationCard, type OpenNotification } from './NotificationCard'
import './NotificationList.css'
import { groupNotificationsByDay } from './timeline'

const MINUTE_MS = 60_000

interface NotificationListProps {
  inbox: InboxList
  /** The notification whose conversation, result or review stands beside the list. */
  openId: string | null
  onOpen: OpenNotification
  onWikiLinkClick: WikiLinkClick
}

export function NotificationList({
  inbox,
  openId,
  onOpen,
  onWikiLinkClick,
}: NotificationListProps) {
  const { unread, read, loading, delay, cursor, isLoadingOlder, isMarkingAll, marking } = useStore(
    inbox.store,
  )
  const userId = useCurrentUser()?.id
  const column = useRef<HTMLDivElement>(null)
  const isIncomplete =
    (loading.unread === 'running' && unread.length === 0) ||
    (loading.read === 'running' && read.length === 0)
  const isGathering = useIsEarly() && isIncomplete
  const days = useMemo(
    () => (isGathering ? [] : groupNotificationsByDay(unread, read)),
    [isGathering, unread, read],
  )
  useGlide(column, days)
  // Draws the list anew with each minute; what has just arrived is newer than that.
  useClock(true, MINUTE_MS)
  const now = usePlatform().clock.now()

  const isEmpty = days.length === 0
  const isLoading = loading.unread === 'running' || loading.read === 'running'
  const hasFailed = loading.unread === 'failed' || loading.read === 'failed'
  return (
    <div className="inbox-column" ref={column}>
      <header className="inbox-header">
        <h1>Inbox</h1>
        {unread.length > 0 && (
          <Button
            variant="ghost"
            title="Mark all unread notifications as read"
            waiting={isMarkingAll}
            onClick={() => void inbox.markAllRead()}
          >
            {isMarkingAll ? 'Marking…' : 'Mark all read'}
          </Button>
        )}
      </header>
      {hasFailed ? (
        <ReadFailure
          text={
            isEmpty ? 'Your inbox could not be loaded.' : 'Some notifications could not be loaded.'
          }
          onRetry={inbox.retry}
        />
      ) : (
        <Delay
          reason={delay}
          awaited={isEmpty ? 'Your inbox' : 'What is new'}
          onRetry={inbox.retry}
        />
      )}
      {isEmpty && isLoading && <LoadingRows />}
      {isEmpty && !isLoading && !hasFailed && (
        <div className="inbox-empty" role="region" aria-label="Empty inbox">
          <EmptyNote icon={<Inbox />} title={<b>Nothing here yet</b>}>
            Notes from colleagues, workflows and schedules arrive here.
          </EmptyNote>
        </div>
      )}
      {days.map(({ key, label, notifications }) => (
        <section key={key} className="inbox-day" aria-labelledby={`notifications-day-${key}`}>
          <h2 id={`notifications-day-${key}`}>{label}</h2>
          {notifications.map((notification) => (
            <NotificationCard
              key={notification.id}
              notification={notification}
              age={relativeTime(notification.createdAt, now)}
              userId={userId}
              isOpen={notification.id === openId}
              isMarking={marking.has(notification.id)}
              onOpen={onOpen}
              onMarkRead={inbox.markRead}
              onWikiLinkClick={onWikiLinkClick}
            />
          ))}
        </section>
      ))}
      {cursor && (
        <Button
          variant="ghost"
          className="inbox-older"
          waiting={isLoadingOlder}
          onClick={() => void inbox.loadOlder()}
        >
          {isLoadingOlder ? 'Loading…' : 'Load older'}
        </Button>
      )}
    </div>
  )
}

/** Unread and read ones share their days: whichever came later would push the others away under the pointer. */
const GATHERING_MS = 3000

function useIsEarly(): boolean {
  const [openedAt] = useState(Date.now)
  return !useHasPassed(openedAt + GATHERING_MS)
}

interface DelayProps {
  /** Absent while nothing has gone wrong. */
  reason?: string
  awaited: string
  onRetry?(): void
}

const Delay = ({ reason, awaited, onRetry }: DelayProps) =>
  reason && (
    <ReadFailure
      text={`${reason} ${awaited} appears as soon as it can be read.`}
      onRetry={onRetry}
    />
  )

const LoadingRows = () => (
  <div className="inbox-loading" role="status" aria-label="Loading…">
    {[0, 1, 2].map((row) => (
      <div key={row} />
    ))}
  </div>
)

/** What stands there until the deployment has said how to ask for notifications. */
export const AwaitedList = ({ delay, onRetry }: { delay?: string; onRetry?(): void }) => (
  <div className="inbox-column">
    <header className="inbox-header">
      <h1>Inbox</h1>
    </header>
    <Delay reason={delay} awaited="Your inbox" onRetry={onRetry} />
    <LoadingRows />
  </div>
)

const GLIDE_MS = 160

/** Lets the entries of a list glide to their new places instead of jumping there. */
function useGlide(list: RefObject<HTMLElement | null>, order: unknown) {
  const places = useRef(new Map<string, number>())
  useLayoutEffect(() => {
    const before = places.current
    const entries = list.current?.querySelectorAll<HTMLElement>('[data-notification]') ?? []
    // Everything is read before anything moves: a place that is read after a change lays the whole list out anew.
    const now = Array.from(entries, (entry) => {
      const { top, bottom } = entry.getBoundingClientRect()
      const isInSight = bottom > 0 && top < innerHeight
      return { entry, id: entry.dataset['notification'] ?? '', top: entry.offsetTop, isInSight }
    })
    places.current = new Map(now.map(({ id, top }) => [id, top]))
    if (wantsLessMotion()) return
    for (const { entry, id, top, isInSight } of now) {
      const from = before.get(id)
      if (!isInSight || from === undefined || from === top) continue
      entry.animate([{ translate: `0 ${from - top}px` }, { translate: '0' }], {
        duration: GLIDE_MS,
        easing: 'cubic-bezier(0.2, 0, 0, 1)',
      })
    }
  }, [list, order])
}
