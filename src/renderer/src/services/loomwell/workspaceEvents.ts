import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import type { ChatStreamActivity } from '../chatStream/activity'
import { createEventBus } from '@renderer/kit/lib/eventBus'
import { openEventsSocket } from '../sockets/eventsSocket'
import { createAccessChangeLog, type AccessChangeLog } from './access/changeLog'
import type { StreamContext } from './streamContext'

/** Something changed in the knowledge store. */
export interface KnowledgeEvent {
  type: 'knowledge.event'
  /** Rises from event to event. */
  event_id: number
  event_type: string
  action: string
  path: string
  parent_path: string | null
  /** Whatever else the deployment says, such as the origin of the change. */
  payload: JsonRecord
  created_at?: string
}

/**
 * A frame of the notifications channel as it came; whoever listens interprets it. "sync_required" says that
 * others were lost for good.
 */
export type NotificationFrame = JsonRecord

const LOST_NOTIFICATIONS: NotificationFrame = { type: 'sync_required', channel: 'notifications' }

/** Whether the person may still see an open document, which is verified after their access has changed. */
export interface DocumentAccessCheck {
  path: string
  /** Which change of access it is about: their count at that time. */
  accessChange: number
  /**
   * Editors save nothing unless it is "allowed". While it is "pending" people write on; the document is
   * "hidden" when the answer takes long.
   */
  status: 'pending' | 'hidden' | 'allowed' | 'denied'
}

export const isInSight = (status: DocumentAccessCheck['status']): boolean =>
  status === 'allowed' || status === 'pending'

/** A text that this window has stored, or has read in place of one that it gave up. */
export interface StoredDocument {
  path: string
  content: string
  revision: string
  /** Only where it has changed, too. */
  metadata?: unknown
}

/** What an agent does right now in a chat of this window. */
export interface ChatActivity {
  conversationId: string
  turnId: string | null
  activity: ChatStreamActivity
}

/** The events of the deployment that a window shows, for every view that wants them. */
export interface WorkspaceEvents {
  onKnowledgeEvent(listener: (event: KnowledgeEvent) => void): () => void
  dispatchKnowledgeEvent(event: KnowledgeEvent): void
  /** Events were lost for good: whoever keeps knowledge has to read it again. */
  onKnowledgeGap(listener: () => void): () => void
  dispatchKnowledgeGap(): void
  onNotificationFrame(listener: (frame: NotificationFrame) => void): () => void
  dispatchNotificationFrame(frame: NotificationFrame): void

  readonly accessChanges: AccessChangeLog
  onDocumentAccessCheck(listener: (check: DocumentAccessCheck) => void): () => void
  dispatchDocumentAccessCheck(check: DocumentAccessCheck): void
  /** For those who show a copy of the document: they take no event of this window's own writes. */
  onDocumentStored(listener: (document: StoredDocument) => void): () => void
  dispatchDocumentStored(document: StoredDocument): void
  onChatActivity(listener: (activity: ChatActivity) => void): () => void
  dispatchChatActivity(activity: ChatActivity): void
}

export function createWorkspaceEvents(): WorkspaceEvents {
  const knowledge = createEventBus<KnowledgeEvent>('loomwell:knowledge')
  const knowledgeGaps = createEventBus<void>('loomwell:knowledge')
  const notifications = createEventBus<NotificationFrame>('loomwell:notifications')
  const accessChecks = createEventBus<DocumentAccessCheck>('loomwell:access')
  const storedDocuments = createEventBus<StoredDocument>('loomwell:documents')
  const chatActivities = createEventBus<ChatActivity>('loomwell:chat')
  return {
    onKnowledgeEvent: knowledge.listen,
    dispatchKnowledgeEvent: knowledge.dispatch,
    onKnowledgeGap: knowledgeGaps.listen,
    dispatchKnowledgeGap: knowledgeGaps.dispatch,
    onNotificationFrame: notifications.listen,
    dispatchNotificationFrame: notifications.dispatch,
    accessChanges: createAccessChangeLog(),
    onDocumentAccessCheck: accessChecks.listen,
    dispatchDocumentAccessCheck: accessChecks.dispatch,
    onDocumentStored: storedDocuments.listen,
    dispatchDocumentStored: storedDocuments.dispatch,
    onChatActivity: chatActivities.listen,
    dispatchChatActivity: chatActivities.dispatch,
  }
}

/** The event in a frame of the knowledge channel; null when it names no path or has no number. */
export function normalizeUnifiedKnowledgeFrame(frame: unknown): KnowledgeEvent | null {
  if (!isRecord(frame) || !isRecord(frame.payload)) return null
  const {
    id,
    user_id: _user,
    event_type,
    action,
    path,
    parent_path,
    created_at,
    ...payload
  } = frame.payload
  const event_id = Number(frame.cursor ?? id ?? 0)
  if (typeof path !== 'string' || !Number.isFinite(event_id) || event_id <= 0) return null
  return {
    type: 'knowledge.event',
    event_id,
    event_type: textOf(event_type) ?? textOf(frame.type) ?? 'knowledge.file_changed',
    action: textOf(action) ?? 'changed',
    path,
    parent_path: textOf(parent_path) ?? null,
    payload,
    created_at: textOf(created_at),
  }
}

/** The last events seen. The subscription raises them; a later one resumes from them. */
interface WorkspaceCursors {
  knowledge: number
  notifications: number
}

export interface KnowledgeSubscription {
  onEvent?(event: KnowledgeEvent): void
  onNotificationFrame?(frame: NotificationFrame): void
  /** Knowledge events were lost for good. */
  onSyncRequired?(): void
  onError?(message: string): void
  /** 3 where the deployment triggers workflows by it. */
  workflowProtocol?: 3
  cursors?: WorkspaceCursors
}

/**
 * Listens to the workspace from a web page; in the program the main process does. Returns a function
 * that ends the subscription.
 */
export function subscribeToKnowledgeEvents(
  { cursors = { knowledge: 0, notifications: 0 }, ...subscription }: KnowledgeSubscription,
  { session, ...platform }: StreamContext,
): () => void {
  const { workflowProtocol } = subscription
  const socket = openEventsSocket(
    {
      session,
      subscription: () => ({
        channels: ['knowledge', 'notifications'],
        ...(workflowProtocol && { workflow_protocol: workflowProtocol }),
        cursors: { ...cursors },
      }),
      onSyncRequired: (channel) => {
        if (channel === 'knowledge') subscription.onSyncRequired?.()
        if (channel === 'notifications') subscription.onNotificationFrame?.(LOST_NOTIFICATIONS)
      },
      onEvent(frame) {
        if (frame.channel === 'knowledge') onKnowledgeFrame(frame)
        if (frame.channel === 'notifications') onNotificationFrame(frame)
      },
      onError: (message) => subscription.onError?.(message),
    },
    platform,
  )

  function onKnowledgeFrame(frame: JsonRecord) {
    const event = normalizeUnifiedKnowledgeFrame(frame)
    if (!event) return
    cursors.knowledge = Math.max(cursors.knowledge, event.event_id)
    subscription.onEvent?.(event)
  }

  function onNotificationFrame(frame: NotificationFrame) {
    const cursor = typeof frame.cursor === 'number' ? frame.cursor : 0
    cursors.notifications = Math.max(cursors.notifications, cursor)
    subscription.onNotificationFrame?.(frame)
  }

  return socket.close
}
