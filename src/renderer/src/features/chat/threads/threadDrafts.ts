import type { StoreApi } from 'zustand/vanilla'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { untakenText } from './untakenText'
import type { ChatThreadState } from './chatSessionTypes'
import {
  conversationChatKey,
  createChatThread,
  isLocalChatKey,
  type ChatThread,
  type ChatThreadKey,
} from './chatThread'

/** The same in every window; the key of a thread is not. */
export const draftKeyOf = ({ conversationId, key }: ChatThread): string =>
  conversationId === null ? key : conversationChatKey(conversationId)

/** Tells the drafts what has changed in a thread's composer, and on its way from there. */
export function keepDraft(drafts: Drafts, before: ChatThread | undefined, now: ChatThread) {
  keepSent(drafts, before, now)
  const key = draftKeyOf(now)
  if (before && draftKeyOf(before) !== key) drafts.write(draftKeyOf(before), '')
  else if (now.draft === (before?.draft ?? '')) return
  drafts.write(key, now.draft)
}

function keepSent(drafts: Drafts, before: ChatThread | undefined, now: ChatThread) {
  const key = draftKeyOf(now)
  const formerKey = before && draftKeyOf(before)
  const former = before ? sentTextOf(before) : ''
  const text = sentTextOf(now)
  if (formerKey === key && former === text) return
  if (formerKey && formerKey !== key && former) drafts.writeSent(formerKey, '')
  if (text || former) drafts.writeSent(key, text)
}

const sentTextOf = ({ messages, queuedMessages }: ChatThread): string =>
  [untakenText(messages), ...queuedMessages.map(({ text }) => text)].filter(Boolean).join('\n\n')

/** Shows in each thread what was written for its chat, also in another window or before a restart. */
export function followDrafts(store: StoreApi<ChatThreadState>, drafts: Drafts) {
  drafts.store.subscribe(({ texts, isRead }) => {
    if (!isRead) return
    const { activeChatKey, chatThreads, fallbackComposerChatKey } = store.getState()
    const changed = new Map<ChatThreadKey, ChatThread>()
    for (const thread of chatThreads.values()) {
      const draft = texts.get(draftKeyOf(thread)) ?? ''
      if (draft !== thread.draft) changed.set(thread.key, { ...thread, draft })
    }
    const unknown = [...texts].filter(
      ([key, draft]) => draft && isLocalChatKey(key) && !chatThreads.has(key),
    )
    for (const [key, draft] of unknown) changed.set(key, createChatThread({ key, draft }))
    if (changed.size === 0) return
    // Whoever has closed the window over a new chat goes on with it.
    const [newest] = unknown.at(-1) ?? []
    const isUntouched = activeChatKey === null && !chatThreads.has(fallbackComposerChatKey)
    store.setState({
      chatThreads: new Map([...chatThreads, ...changed]),
      ...(newest && isUntouched && { fallbackComposerChatKey: newest }),
    })
  })
}
