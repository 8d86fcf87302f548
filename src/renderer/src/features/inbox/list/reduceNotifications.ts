import type { InboxNotification } from '../notification'

export interface NotificationLists {
  /** No notification stands in both, nor twice in one. */
  readonly unread: readonly InboxNotification[]
  readonly read: readonly InboxNotification[]
  /** When each of them was read, as far as that is known: none of these becomes unread again. */
  readonly readAt: ReadonlyMap<string, string>
  /** Taken back by their senders, for good. */
  readonly retracted: ReadonlySet<string>
}

export const NO_NOTIFICATIONS: NotificationLists = {
  unread: [],
  read: [],
  readAt: new Map(),
  retracted: new Set(),
}

export type NotificationEvent =
  | { type: 'unread-loaded'; items: readonly InboxNotification[] }
  /** A page of the read ones; older pages come later. */
  | { type: 'read-loaded'; items: readonly InboxNotification[] }
  | { type: 'received'; item: InboxNotification }
  | { type: 'read'; ids: readonly string[]; at: string }
  | { type: 'retracted'; id: string }

/** Events may come in any order, and before the lists that they are about. */
export function reduceNotifications(
  lists: NotificationLists,
  event: NotificationEvent,
): NotificationLists {
  const { unread, read, readAt, retracted } = lists
  const isKept = ({ id }: InboxNotification) => !retracted.has(id)
  const isUnread = ({ id }: InboxNotification) => !readAt.has(id)

  switch (event.type) {
    case 'unread-loaded':
      return { ...lists, unread: unique(event.items).filter(isKept).filter(isUnread) }

    case 'read-loaded': {
      const times = event.items.flatMap(({ id, readAt: at }) => (at ? [[id, at] as const] : []))
      const known = new Map([...readAt, ...times])
      return {
        ...lists,
        readAt: known,
        unread: unread.filter(({ id }) => !known.has(id)),
        read: unique([...read, ...event.items]).filter(isKept),
      }
    }

    case 'received': {
      const { item } = event
      if (item.isRetracted || !isKept(item)) return lists
      const at = readAt.get(item.id) ?? item.readAt
      if (at)
        return reduceNotifications(lists, { type: 'read-loaded', items: [{ ...item, readAt: at }] })
      return { ...lists, unread: unique([item, ...unread]) }
    }

    case 'read': {
      const { at } = event
      const ids = new Set(event.ids)
      const justRead = unread.filter(({ id }) => ids.has(id)).map((it) => ({ ...it, readAt: at }))
      return {
        ...lists,
        readAt: new Map([...readAt, ...event.ids.map((id) => [id, at] as const)]),
        unread: unread.filter(({ id }) => !ids.has(id)),
        read: unique([...justRead, ...read]),
      }
    }

    case 'retracted': {
      const isOther = ({ id }: InboxNotification) => id !== event.id
      return {
        ...lists,
        retracted: new Set([...retracted, event.id]),
        unread: unread.filter(isOther),
        read: read.filter(isOther),
      }
    }
  }
}

/** Each stands where it came first, as it came last. */
const unique = (items: readonly InboxNotification[]): readonly InboxNotification[] => [
  ...new Map(items.map((item) => [item.id, item])).values(),
]
