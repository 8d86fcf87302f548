import { isRecord, textOf } from '@shared/json/records'
import { createStore } from 'zustand/vanilla'
import type { ImageResult, NotificationStatus } from '@renderer/features/transcript'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { toast } from '@renderer/kit/toasts/toastStore'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import type { AttachmentStore } from '../composer/attachments/attachmentStores'
import type { AttachmentQueue } from '../composer/attachments/createAttachmentQueue'

type Rating = 'up' | 'down' | null

/** What people have done to messages that the transcript does not tell yet. By the ids of what it is about. */
interface MessageActionState {
  readonly ratings: ReadonlyMap<string, Rating>
  readonly notifications: ReadonlyMap<string, NotificationStatus>
  readonly attachingImages: ReadonlySet<string>
  readonly isForking: boolean
  /** The conversation that could not be forked. */
  readonly failedForkOf: string | null
}

/** What people do with the messages of a conversation, in the chat page and in side chats alike. */
export interface MessageActions {
  readonly store: ReadableStore<MessageActionState>
  /** Keeps up with the notifications that agents have sent, until the returned function is called. */
  start(): () => void
  rate(messageId: string, rating: Rating): void
  /** Goes on in another conversation: from an answer, or from a question in other words. */
  fork(messageId: string, editedMessage?: string): Promise<boolean>
  /** Whoever comes back and forks it again wants another one: they have seen what became of the last. */
  leaveConversation(): void
  /** Puts a found image into the message that is being written. */
  attachImage(image: ImageResult): Promise<void>
}

interface MessageActionPorts {
  connection: Connection | null
  attachments: Pick<AttachmentQueue, 'addImage'>
  /** Of the conversation on screen, as the functions below. */
  conversationId(): string | null
  composerFiles(): AttachmentStore
  openConversation(id: string): void
}

export function createMessageActions({
  connection,
  attachments,
  conversationId,
  composerFiles,
  openConversation,
}: MessageActionPorts): MessageActions {
  const store = createStore<MessageActionState>(() => ({
    ratings: new Map(),
    notifications: new Map(),
    attachingImages: new Set(),
    isForking: false,
    failedForkOf: null,
  }))
  const client = connection && createChatClient(connection.transport)
  const forkKeys = createIntentKeys()

  const setAttaching = (id: string, isAttaching: boolean) =>
    store.setState(({ attachingImages }) => {
      const ids = new Set(attachingImages)
      if (isAttaching) ids.add(id)
      else ids.delete(id)
      return { attachingImages: ids }
    })

  return {
    store,

    start: () =>
      connection?.events.onNotificationFrame(({ type, payload }) => {
        const id = isRecord(payload) ? textOf(payload.id) : undefined
        const news = type === 'notification.read' ? { read: true } : { retracted: true }
        if (!id || (type !== 'notification.read' && type !== 'notification.retracted')) return
        store.setState(({ notifications }) => ({
          notifications: new Map(notifications).set(id, { ...notifications.get(id), ...news }),
        }))
      }) ?? (() => {}),

    rate(messageId, rating) {
      const conversation = conversationId()
      if (!client || !conversation) return
      store.setState(({ ratings }) => ({ ratings: new Map(ratings).set(messageId, rating) }))
      client.setMessageFeedback(conversation, messageId, rating).catch((failure: unknown) => {
        console.warn('[loomwell:feedback] failed to set feedback:', failure)
        store.setState(({ ratings }) => ({
          // Another press may have come since.
          ratings: new Map(
            [...ratings].filter(([id, shown]) => id !== messageId || shown !== rating),
          ),
        }))
      })
    },

    async fork(checkpoint_message_id, edited_message) {
      const conversation = conversationId()
      if (!client || !conversation || store.getState().isForking) return false
      store.setState({ isForking: true, failedForkOf: null })
      const fork =
        edited_message === undefined
          ? { checkpoint_message_id, fork_kind: 'checkpoint' as const }
          : { checkpoint_message_id, fork_kind: 'edit' as const, edited_message }
      try {
        const { conversation_id } = await forkKeys.send(
          JSON.stringify([conversation, fork]),
          (idempotency_key) =>
            client.createConversationFork(conversation, { ...fork, idempotency_key }),
        )
        openConversation(conversation_id)
        return true
      } catch {
        store.setState({ failedForkOf: conversation })
        return false
      } finally {
        store.setState({ isForking: false })
      }
    },

    leaveConversation() {
      forkKeys.settle()
      store.setState({ failedForkOf: null })
    },

    async attachImage({ id, attachUrl }) {
      if (!connection || store.getState().attachingImages.has(id)) return
      setAttaching(id, true)
      try {
        await attachments.addImage(composerFiles(), { resultId: id, url: attachUrl })
      } catch (failure) {
        console.warn('[loomwell:chat] failed to attach image result:', failure)
        toast.error('Could not attach that image. Please try again.')
      } finally {
        setAttaching(id, false)
      }
    },
  }
}
