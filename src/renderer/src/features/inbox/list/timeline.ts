import type { InboxNotification } from '../notification'

export interface NotificationDay {
  /** The local date as "YYYY-MM-DD", or "unknown". */
  key: string
  label: string
  notifications: readonly InboxNotification[]
}

const UNKNOWN = 'unknown'

/** Who or what sent it. */
export function notificationLabel(
  { origin, title, sender }: InboxNotification,
  userId?: string,
): string {
  if (origin === 'workflow') return `Workflow: ${title || 'Untitled Workflow'}`
  if (origin === 'calendar') return 'Meeting reminder'
  if (origin === 'schedule') return `Scheduled: ${title || 'Untitled schedule'}`
  return sender.id === userId ? 'Notification' : sender.name
}

function dayOf(createdAt: string): string {
  const date = new Date(createdAt)
  if (Number.isNaN(date.getTime())) return UNKNOWN
  const [month, day] = [date.getMonth() + 1, date.getDate()].map((it) => `${it}`.padStart(2, '0'))
  return `${date.getFullYear()}-${month}-${day}`
}

const dayLabel = (createdAt: string): string =>
  new Date(createdAt).toLocaleDateString(undefined, {
    year: 'numeric',
    month: 'long',
    day: 'numeric',
  })

const newestFirst = (one: InboxNotification, other: InboxNotification): number =>
  Date.parse(other.createdAt) - Date.parse(one.createdAt) || 0

/** The newest day first; in each, what is unread and urgent stands at the top. */
export function groupNotificationsByDay(
  unread: readonly InboxNotification[],
  read: readonly InboxNotification[],
): readonly NotificationDay[] {
  const ordered = [
    ...unread.filter(({ isPriority }) => isPriority),
    ...unread.filter(({ isPriority }) => !isPriority),
    // The deployment names them one by one when somebody marks all as read, and the last one would stand first.
    ...read.toSorted(newestFirst),
  ]
  const days = new Map<string, InboxNotification[]>()
  for (const notification of ordered) {
    const key = dayOf(notification.createdAt)
    days.set(key, [...(days.get(key) ?? []), notification])
  }
  return [...days]
    .sort(([one], [other]) => {
      if (one === UNKNOWN || other === UNKNOWN) return one === UNKNOWN ? 1 : -1
      return other < one ? -1 : 1
    })
    .map(([key, notifications]) => ({
      key,
      label: key === UNKNOWN ? 'Unknown date' : dayLabel(notifications[0]?.createdAt ?? ''),
      notifications,
    }))
}
