import { latest } from '@shared/async/latest'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { toast, type ToastStore } from '@renderer/kit/toasts/toastStore'
import { INBOX } from '@renderer/services/reading/pageMemory'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import {
  asSentence,
  failureMessage,
  formatLoomwellError,
} from '@renderer/services/loomwell/transport'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import { type InboxNotification, parseNotification } from '../notification'
import { readNotificationPage, readUnreadNotifications } from '../notificationPages'
import {
  NO_NOTIFICATIONS,
  type NotificationEvent,
  type NotificationLists,
  reduceNotifications,
} from './reduceNotifications'

const READ_PAGE = 20

interface InboxListState extends NotificationLists {
  /** What has been read of each list. "failed": the deployment refuses it. */
  readonly loading: Readonly<Record<'unread' | 'read', 'running' | 'done' | 'failed'>>
  /** Why the deployment has not answered yet, in words for people; empty while nothing has gone wrong. */
  readonly delay: string
  /** Where the older ones begin; null when all are there. */
  readonly cursor: string | null
  readonly isLoadingOlder: boolean
  readonly isMarkingAll: boolean
  /** On their way to be marked as read. */
  readonly marking: ReadonlySet<string>
}

/** The notifications of one person on one deployment, for as long as the inbox shows them. */
export interface InboxList {
  readonly store: ReadableStore<InboxListState>
  /** Reads the lists, and follows what comes until the returned function is called. */
  start(): () => void
  /** Reads again what was refused, and does not wait for the next attempt. */
  retry(): void
  loadOlder(): Promise<void>
  markRead(id: string): Promise<void>
  /** Marks as read what somebody has opened. Nobody has asked for it, so nobody hears when it fails. */
  markOpened(id: string): Promise<void>
  markAllRead(): Promise<void>
}

export function createInboxList(
  connection: Connection,
  protocol: WorkflowProtocol,
  toasts: Pick<ToastStore, 'error'> = toast,
): InboxList {
  const { session, transport, events, memory, clock } = connection
  const store = createStore<InboxListState>(
    () =>
      memory.recall<InboxListState>(INBOX) ?? {
        ...NO_NOTIFICATIONS,
        loading: { unread: 'running', read: 'running' },
        delay: '',
        cursor: null,
        isLoadingOlder: false,
        isMarkingAll: false,
        marking: new Set(),
      },
  )
  /** What came since the unread ones were last asked for: the answer may be older. */
  let arrived: readonly InboxNotification[] = []
  let life = new AbortController()
  const reading = { unread: latest(), read: latest() }

  const apply = (event: NotificationEvent) =>
    store.setState((state) => reduceNotifications(state, event))
  const now = () => new Date(clock.now()).toISOString()

  const readPage = (query: JsonRecord, signal: AbortSignal) =>
    readNotificationPage(
      connection,
      protocol,
      { status: 'read', limit: READ_PAGE, ...query },
      signal,
    )

  async function readUnread(signal: AbortSignal) {
    arrived = []
    const items = await readUnreadNotifications(connection, protocol, signal)
    apply({ type: 'unread-loaded', items: [...arrived, ...items] })
  }

  async function readFirstPage(signal: AbortSignal) {
    async function attempt() {
      try {
        return await readPage({}, signal)
      } catch (failure) {
        if (!signal.aborted) store.setState({ delay: asSentence(failureMessage(failure)) })
        throw failure
      }
    }
    const page = await readUntilAnswered(attempt, signal, clock)
    apply({ type: 'read-loaded', items: page.items })
    store.setState({ cursor: page.cursor, delay: '' })
  }

  async function load(list: 'unread' | 'read') {
    const signal = reading[list](life.signal, session.signal)
    const isRenewal = store.getState().loading[list] === 'done'
    const finish = (outcome: 'running' | 'done' | 'failed') =>
      store.setState(({ loading }) => ({ loading: { ...loading, [list]: outcome } }))
    if (!isRenewal) finish('running')
    try {
      await (list === 'unread' ? readUnread(signal) : readFirstPage(signal))
      finish('done')
    } catch (failure) {
      if (signal.aborted) return
      console.warn(`[notifications] failed to load ${list}`, failure)
      // The person may no longer see what they saw before.
      if (isRenewal) store.setState({ [list]: [] })
      finish('failed')
    }
  }

  function loadAll() {
    void load('unread')
    void load('read')
  }

  function follow({ type, payload }: JsonRecord) {
    if (type === 'sync_required') return loadAll()
    if (!isRecord(payload)) return
    const id = textOf(payload.id)
    if (type === 'notification.received') {
      const item = parseNotification(payload.notification)
      if (!item) return
      arrived = [item, ...arrived]
      apply({ type: 'received', item })
    } else if (type === 'notification.read' && id)
      apply({ type: 'read', ids: [id], at: textOf(payload.read_at) || now() })
    else if (type === 'notification.retracted' && id) apply({ type: 'retracted', id })
  }

  /** It has followed every change until now, so it is what the next visit begins with. */
  function keep() {
    const state = store.getState()
    const { loading, marking, isMarkingAll, isLoadingOlder } = state
    const isComplete = loading.unread === 'done' && loading.read === 'done'
    if (!isComplete || marking.size > 0 || isMarkingAll || isLoadingOlder) memory.forget(INBOX)
    else memory.keep(INBOX, { ...state, delay: '' }, memory.revision())
  }

  function tellFailure(what: string, failure: unknown) {
    if (!session.signal.aborted) toasts.error(`${what} ${formatLoomwellError(failure)}`)
  }

  async function mark(id: string, onFailure?: (failure: unknown) => void) {
    if (store.getState().marking.has(id)) return
    store.setState(({ marking }) => ({ marking: new Set([...marking, id]) }))
    try {
      await transport.runCommand('notifications.markRead', { id })
      apply({ type: 'read', ids: [id], at: now() })
    } catch (failure) {
      console.warn('[notifications] markRead failed', failure)
      onFailure?.(failure)
    } finally {
      store.setState(({ marking }) => ({
        marking: new Set([...marking].filter((each) => each !== id)),
      }))
    }
  }

  return {
    store,
    start() {
      life = new AbortController()
      const unsubscribe = events.onNotificationFrame(follow)
      loadAll()
      return () => {
        unsubscribe()
        life.abort()
        keep()
      }
    },
    retry() {
      const { loading, delay } = store.getState()
      if (delay || loading.unread !== 'done') void load('unread')
      if (delay || loading.read !== 'done') void load('read')
    },

    async loadOlder() {
      const { cursor, isLoadingOlder } = store.getState()
      if (!cursor || isLoadingOlder) return
      store.setState({ isLoadingOlder: true })
      const current = AbortSignal.any([life.signal, session.signal])
      try {
        const page = await readPage({ cursor }, current)
        if (current.aborted) return
        apply({ type: 'read-loaded', items: page.items })
        store.setState({ cursor: page.cursor })
      } catch (failure) {
        if (current.aborted) return
        console.warn('[notifications] loadMore failed', failure)
        tellFailure('Older notifications were not loaded.', failure)
      } finally {
        store.setState({ isLoadingOlder: false })
      }
    },

    markRead: (id) =>
      mark(id, (failure) => tellFailure('The notification was not marked as read.', failure)),
    markOpened: (id) => mark(id),

    async markAllRead() {
      const { isMarkingAll, unread } = store.getState()
      if (isMarkingAll) return
      store.setState({ isMarkingAll: true })
      try {
        await transport.runCommand('notifications.markAllRead', {})
        // What has come since is still unread: nobody has seen it.
        apply({ type: 'read', ids: unread.map(({ id }) => id), at: now() })
      } catch (failure) {
        console.warn('[notifications] markAllRead failed', failure)
        tellFailure('The notifications were not marked as read.', failure)
      } finally {
        store.setState({ isMarkingAll: false })
      }
    },
  }
}
