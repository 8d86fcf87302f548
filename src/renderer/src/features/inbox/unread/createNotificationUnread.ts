import { latest } from '@shared/async/latest'
import { isRecord } from '@shared/json/records'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import { readUnreadNotifications } from '../notificationPages'
import { createReviewAlerts, type ReviewAlertPorts } from './createReviewAlerts'
import type { WorkflowReviewAlertTarget } from './workflowReviewTarget'

const PROBE_DEBOUNCE_MS = 250
/** What changes how much is unread. It may be read on another device, or have come while nobody listened. */
const COUNTED = [
  'notification.received',
  'notification.read',
  'notification.retracted',
  'sync_required',
]

export interface UnreadSummary {
  unreadCount: number
  hasPriorityUnread: boolean
}

export const NOTHING_UNREAD: UnreadSummary = { unreadCount: 0, hasPriorityUnread: false }

interface UnreadPorts extends ReviewAlertPorts {
  connection: Connection
}

/** How much of the inbox waits to be read. */
export interface NotificationUnreadController {
  readonly store: ReadableStore<UnreadSummary>
  /** Counts now and after every change of the inbox, until the returned function is called. */
  start(
    protocol: WorkflowProtocol,
    /** The person wants to answer what they were alerted to. */
    openReview: (target: WorkflowReviewAlertTarget) => void,
  ): () => void
  /** The inbox itself knows sooner than the next count. */
  onInboxUnreadChange(hasUnread: boolean): void
}

export function createNotificationUnread(ports: UnreadPorts): NotificationUnreadController {
  const { clock } = ports
  const { session, events } = ports.connection
  const store = createStore<UnreadSummary>()(() => NOTHING_UNREAD)
  const alertWorkflowReview = createReviewAlerts(ports)
  const counting = latest()
  let protocol: WorkflowProtocol = 2
  let cancelPlanned = () => {}

  async function count() {
    const signal = counting(session.signal)
    try {
      const unread = await readUnreadNotifications(ports.connection, protocol, signal)
      store.setState({
        unreadCount: unread.length,
        hasPriorityUnread: unread.some(({ isPriority }) => isPriority),
      })
    } catch (failure) {
      if (!signal.aborted) console.warn('[notifications] unread probe failed', failure)
    }
  }

  /** Several notifications at once are counted once. */
  function countSoon() {
    cancelPlanned()
    cancelPlanned = clock.after(PROBE_DEBOUNCE_MS, () => void count())
  }

  function stopCounting() {
    cancelPlanned()
    counting.abort()
  }

  return {
    store,
    start(spoken, open) {
      protocol = spoken
      const unsubscribe = events.onNotificationFrame(({ type, payload }) => {
        if (COUNTED.includes(String(type))) countSoon()
        if (type === 'notification.received' && isRecord(payload))
          void alertWorkflowReview(payload.notification, protocol, open)
      })
      void count()
      return () => {
        unsubscribe()
        stopCounting()
      }
    },
    onInboxUnreadChange(hasUnread) {
      stopCounting()
      if (hasUnread) countSoon()
      else store.setState(NOTHING_UNREAD)
    },
  }
}
