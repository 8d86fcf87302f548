import type { StoreApi } from 'zustand/vanilla'
import type { ChatThreadState } from './chatSessionTypes'
import { threadHasUnsentContent, type ChatThread, type ChatThreadKey } from './chatThread'

/** So many chats come back without being read again. */
const KEPT_THREADS = 20

/** A window stays open for weeks: a chat that nobody has looked at for long is read again when it is opened. */
export function forgetThreads(
  { getState, setState, subscribe }: StoreApi<ChatThreadState>,
  stopFollowing: (key: ChatThreadKey) => void,
): void {
  /** The last one first. */
  let seen: readonly ChatThreadKey[] = []
  subscribe(({ activeChatKey: key, chatThreads }, before) => {
    if (key === null || key === before.activeChatKey) return
    seen = [key, ...seen.filter((each) => each !== key && chatThreads.has(each))]
    const forgotten = new Set(
      seen.slice(KEPT_THREADS).filter((each) => isAtRest(chatThreads.get(each))),
    )
    if (forgotten.size === 0) return
    seen = seen.filter((each) => !forgotten.has(each))
    forgotten.forEach(stopFollowing)
    const kept = [...getState().chatThreads].filter(([each]) => !forgotten.has(each))
    setState({ chatThreads: new Map(kept) })
  })
}

/** The deployment has all that there is of it, and nobody waits for anything. */
const isAtRest = (thread?: ChatThread): boolean =>
  thread !== undefined &&
  thread.conversationId !== null &&
  thread.status !== 'streaming' &&
  thread.status !== 'done-unread' &&
  !thread.isInterrupted &&
  thread.queuedMessages.length === 0 &&
  thread.localFolderSetupId === null &&
  !threadHasUnsentContent(thread)
