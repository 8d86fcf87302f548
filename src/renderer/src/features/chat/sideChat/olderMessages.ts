import { latest } from '@shared/async/latest'
import { isNotFound } from '@renderer/services/loomwell/transport'
import { mergeOlderMessages, olderConversationPage, PAGE_SIZE } from './messagePages'
import type { ScopedChatCore } from './scopedChatTypes'

interface OlderMessagesHost extends ScopedChatCore {
  reread(isAnew: boolean): Promise<boolean>
}

/** Puts older messages in front of those that a pane shows, a page at a time. */
export function createOlderMessages({ client, reread, session, store }: OlderMessagesHost) {
  const { getState, setState } = store
  const paging = latest()

  /** The message before which the page should end is gone, and with it the place of the older ones. */
  async function startOver() {
    if (!getState().isStreaming) await reread(true)
  }

  async function loadMoreMessages() {
    const { conversationId, isLoadingMoreMessages, messagesNextCursor: before } = getState()
    if (!conversationId || !before || isLoadingMoreMessages) return
    const signal = paging(session.signal)
    setState({ isLoadingMoreMessages: true })
    try {
      const range = { limit: PAGE_SIZE, before }
      const conversation = await client.getChatConversation(conversationId, signal, range)
      signal.throwIfAborted()
      const page = olderConversationPage(conversation, before)
      if (!page) return await startOver()
      setState(({ messages }) => ({
        messages: mergeOlderMessages(messages, page.messages),
        messagesNextCursor: page.nextCursor,
      }))
    } catch (failure) {
      if (signal.aborted) return
      if (isNotFound(failure)) return await startOver()
      console.warn('[app-side-chat] Loading older messages failed.', failure)
    } finally {
      if (!signal.aborted) setState({ isLoadingMoreMessages: false })
    }
  }

  return { loadMoreMessages, drop: paging.abort }
}
