import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { ChatThreadController } from '../../threads/chatSessionTypes'
import type { ChatThreadKey } from '../../threads/chatThread'
import type { AttachmentList } from './reduceAttachments'

/** Where the attachments of one unsent message are kept. */
export interface AttachmentStore {
  read(): AttachmentList
  write(list: AttachmentList): void
}

/** Those of a chat, which stay there while another chat is on screen. */
export const threadAttachments = (
  { store, setComposerAttachments }: ChatThreadController,
  key: ChatThreadKey,
): AttachmentStore => ({
  read: () => store.getState().chatThreads.get(key)?.attachments ?? [],
  write: (list) => setComposerAttachments(key, list),
})

export interface OwnAttachments extends AttachmentStore {
  readonly store: ReadableStore<AttachmentList>
}

/** Those of a composer that belongs to no chat of the list. */
export function createOwnAttachments(): OwnAttachments {
  const store = createStore<AttachmentList>()(() => [])
  return { store, read: store.getState, write: (list) => store.setState(list, true) }
}
