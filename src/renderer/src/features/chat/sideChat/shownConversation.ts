import { latest } from '@shared/async/latest'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import {
  EMPTY_PAGE,
  PAGE_SIZE,
  reconcileLatestPage,
  scopedConversationPage,
  type ScopedMessagePage,
} from './messagePages'
import type { ScopedChatCore } from './scopedChatTypes'
import { NO_TURN } from './turnFollower'

interface ShownConversationHost extends ScopedChatCore {
  /** The messages are about to be replaced. */
  beforeShow(): void
  afterShow(conversation: ChatConversation): void
}

export interface ShownConversation {
  show(conversation: ChatConversation): void
  /** Shows the conversation that the deployment keeps for the path. */
  resolve(): Promise<boolean>
  /** Shows another one. */
  open(conversationId: string): Promise<boolean>
  /** Shows the same one as the deployment has it by now, with the older pages that are given. */
  reread(older?: ScopedMessagePage): Promise<boolean>
  isReading(): boolean
  /** Ends the read under way: its answer would be out of date. */
  dropReads(): void
}

/** Which conversation a pane shows. Every read answers whether its conversation is on screen now. */
export function createShownConversation(host: ShownConversationHost): ShownConversation {
  const { client, path, session, store } = host
  const { getState, setState } = store
  const reading = latest()
  let awaited: AbortSignal | null = null

  function olderPages(conversationId: string): ScopedMessagePage {
    const { conversationId: shownId, messages, messagesNextCursor: nextCursor } = getState()
    return shownId === conversationId ? { messages, nextCursor } : EMPTY_PAGE
  }

  function show(conversation: ChatConversation, older = olderPages(conversation.id)) {
    const page = reconcileLatestPage(older, scopedConversationPage(conversation))
    host.beforeShow()
    setState({
      ...NO_TURN,
      status: 'ready',
      conversationId: conversation.id,
      messages: page.messages,
      messagesNextCursor: page.nextCursor,
      isLoadingMoreMessages: false,
      // In one step: whoever waits for the running turn must not take this for its end.
      isStreaming: Boolean(conversation.active_turn),
      compactionState: conversation.compaction_state ?? 'idle',
    })
    host.afterShow(conversation)
  }

  async function read(
    load: (signal: AbortSignal) => Promise<ChatConversation>,
    onFailure: (failure: unknown) => void,
    older?: ScopedMessagePage,
  ): Promise<boolean> {
    const signal = (awaited = reading(session.signal))
    try {
      const conversation = await load(signal)
      signal.throwIfAborted()
      show(conversation, older)
      return true
    } catch (failure) {
      if (!signal.aborted) onFailure(failure)
      return false
    } finally {
      if (awaited === signal) awaited = null
    }
  }

  const onBackgroundFailure = (failure: unknown) =>
    console.warn(
      '[app-side-chat] Background conversation refresh failed; keeping existing state.',
      failure,
    )

  const onFailure = (failure: unknown) =>
    setState(({ status }) => ({
      status: status === 'ready' ? status : 'error',
      error: formatLoomwellError(failure),
    }))

  const load = (conversationId: string, signal: AbortSignal) =>
    client.getChatConversation(conversationId, signal, { limit: PAGE_SIZE })

  async function resolve() {
    if (session.signal.aborted) return false
    const isBackground = getState().status === 'ready'
    if (!isBackground) setState({ status: 'resolving', error: null })
    return read(
      () => client.resolveScopedChatConversation(path, PAGE_SIZE),
      isBackground ? onBackgroundFailure : onFailure,
    )
  }

  return {
    show,
    resolve,
    open: (conversationId) =>
      read(async (signal) => {
        const conversation = await load(conversationId, signal)
        signal.throwIfAborted()
        setState({ error: null })
        return conversation
      }, onFailure),
    reread(older) {
      const { conversationId } = getState()
      if (!conversationId) return resolve()
      return read((signal) => load(conversationId, signal), onBackgroundFailure, older)
    },
    isReading: () => awaited !== null && !awaited.aborted,
    dropReads: reading.abort,
  }
}
