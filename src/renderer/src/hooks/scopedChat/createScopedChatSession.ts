/*
 * Keeps the side chat of one path in a single store: its conversation, the loaded pages and the
 * turn under way. A read hands its conversation to `show`, which replaces the state and then takes
 * up compaction and a running turn again. Reads and older pages have separate abort signals, and
 * each result is checked against its own signal before it touches the store. Turns and compaction
 * write to the same store, and the end of the session empties it.
 */
import { latest } from '@shared/async/latest'
import { createStore } from 'zustand/vanilla'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { formatLoomwellError, LoomwellHttpError } from '@renderer/services/loomwell/transport'
import { createCompaction } from './compaction'
import {
  mergeOlderMessages,
  olderConversationPage,
  PAGE_SIZE,
  reconcileLatestPage,
  scopedConversationPage,
  type ScopedMessagePage,
} from './messagePages'
import {
  EMPTY_SNAPSHOT,
  type ScopedChatPorts,
  type ScopedChatSession,
  type ScopedChatSessionSnapshot,
} from './scopedChatTypes'
import { createScopedTurns } from './scopedTurns'
import { NO_TURN } from './turnFollower'

const EMPTY_PAGE: ScopedMessagePage = { messages: [], nextCursor: null }

/**
 * A missing conversation is no failure for `clear`, which wanted it gone, and a reason to start
 * over for paging.
 */
const isMissing = (failure: unknown): boolean =>
  failure instanceof LoomwellHttpError && failure.httpStatus === 404

export function createScopedChatSession(path: string, ports: ScopedChatPorts): ScopedChatSession {
  const { client, session } = ports
  const store = createStore<ScopedChatSessionSnapshot>(() => EMPTY_SNAPSHOT)
  const { getState, setState } = store
  const reading = latest()
  const paging = latest()
  /** The read under way, if any. */
  let awaited: AbortSignal | null = null
  // Holds from the emptying of the pane until the deletion is answered. Meanwhile a second
  // `clear`, a submit and a fresh resolve are turned away.
  let isClearing = false
  let onTurnSettled: (() => void) | null = null

  const compaction = createCompaction({ ...ports, store, show })
  const turns = createScopedTurns({
    ...ports,
    path,
    store,
    reread,
    dropReads: reading.abort,
    // The callback is looked up when a turn settles, so one registered after the turn began is
    // heard too.
    onTurnSettled() {
      console.debug('[app-refresh] turn settled', { path, heard: onTurnSettled !== null })
      onTurnSettled?.()
    },
  })

  /** Replaces what the pane shows, but for the older pages of the same conversation. */
  function show(conversation: ChatConversation, shown = shownPage(conversation.id)) {
    const latestPage = scopedConversationPage(conversation)
    const { messages, nextCursor } = reconcileLatestPage(shown, latestPage)
    const activeTurn = conversation.active_turn
    // What was followed or paged belongs to the transcript that is being replaced, so both end
    // before the new state is set. An aborted page leaves its loading flag alone, which is why the
    // flag is reset here.
    turns.drop()
    paging.abort()
    setState({
      ...NO_TURN,
      status: 'ready',
      conversationId: conversation.id,
      messages,
      messagesNextCursor: nextCursor,
      isLoadingMoreMessages: false,
      isStreaming: Boolean(activeTurn),
      compactionState: conversation.compaction_state ?? 'idle',
    })
    compaction.follow()
    // Comes after the new state, because attaching adds its pending message to the messages that
    // are in the store by then.
    if (activeTurn) turns.attachToActiveTurn(conversation, activeTurn)
  }

  // Pages of another conversation count as empty, so opening a different one mixes nothing into
  // it.
  function shownPage(conversationId: string): ScopedMessagePage {
    const { conversationId: shownId, messages, messagesNextCursor: nextCursor } = getState()
    return shownId === conversationId ? { messages, nextCursor } : EMPTY_PAGE
  }

  /** Reads a conversation and shows it, unless something else happens to the pane meanwhile. */
  async function read(
    load: (signal: AbortSignal) => Promise<ChatConversation>,
    onFailure: (failure: unknown) => void,
    shown?: ScopedMessagePage,
  ): Promise<boolean> {
    // `awaited` holds the signal of the newest read. An older read that ends late finds another
    // signal there and leaves it, so `ensureFreshResolve` still sees that a read is under way.
    const signal = (awaited = reading(session.signal))
    try {
      const conversation = await load(signal)
      // Resolving a path is not given the signal, so an overtaken read can still come back with a
      // conversation. This check keeps it from being shown.
      signal.throwIfAborted()
      show(conversation, shown)
      return true
    } catch (failure) {
      // An aborted read is silent: whatever aborted it decides what the pane shows.
      if (!signal.aborted) onFailure(failure)
      return false
    } finally {
      if (awaited === signal) awaited = null
    }
  }

  function onBackgroundFailure(failure: unknown) {
    console.warn(
      '[app-side-chat] Background conversation refresh failed; keeping existing state.',
      failure,
    )
    // A read that succeeds takes compaction up again through `show`; a failed one never gets
    // there.
    compaction.follow()
  }

  /** Says what went wrong. A pane that has nothing to show yet shows that. */
  const onForegroundFailure = (failure: unknown) =>
    setState(({ status }) => ({
      status: status === 'ready' ? status : 'error',
      error: formatLoomwellError(failure),
    }))

  const load = (conversationId: string) => (signal: AbortSignal) =>
    client.getChatConversation(conversationId, signal, { limit: PAGE_SIZE })

  // A pane that is ready keeps its content while it is read again, and a failure only goes to the
  // console. From any other status it shows "resolving" first, and then the error if there is one.
  async function resolveConversation(): Promise<boolean> {
    if (session.signal.aborted) return false
    const isBackground = getState().status === 'ready'
    if (!isBackground) setState({ status: 'resolving', error: null })
    return read(
      () => client.resolveScopedChatConversation(path, PAGE_SIZE),
      isBackground ? onBackgroundFailure : onForegroundFailure,
    )
  }

  // Without `shown`, the pages to keep are looked up once the answer is there, so older ones that
  // were loaded meanwhile are kept. `EMPTY_PAGE` drops them all.
  function reread(shown?: ScopedMessagePage): Promise<boolean> {
    const { conversationId } = getState()
    if (!conversationId) return resolveConversation()
    return read(load(conversationId), onBackgroundFailure, shown)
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
      // No page means that the answer does not fit the cursor.
      if (!page) return await startOver()
      setState(({ messages }) => ({
        messages: mergeOlderMessages(messages, page.messages),
        messagesNextCursor: page.nextCursor,
      }))
    } catch (failure) {
      if (signal.aborted) return
      if (isMissing(failure)) return await startOver()
      console.warn('[app-side-chat] Loading older messages failed.', failure)
    } finally {
      // After an abort the flag belongs to whoever aborted: `show`, `clear` and the end of the
      // session each set the state themselves. Resetting it here could hide a newer request for
      // older messages.
      if (!signal.aborted) setState({ isLoadingMoreMessages: false })
    }
  }

  /** The message from which older ones were asked for is gone: the loaded pages no longer fit together. */
  async function startOver() {
    // Reading again would drop the turn that is being followed. During a stream the cursor just
    // stays, so that older messages can be asked for later.
    if (!getState().isStreaming) await reread(EMPTY_PAGE)
  }

  async function clear() {
    if (isClearing) return
    turns.leave()
    const before = getState()
    // Taking the signal puts this in the place of any read under way. If a later read takes over
    // in turn, the check after the deletion ends `clear` without touching the pane.
    const signal = reading(session.signal)
    paging.abort()
    compaction.close()
    isClearing = true
    // Status and error stay, so a ready pane shows an empty chat at once instead of a loading
    // state.
    setState({ ...EMPTY_SNAPSHOT, status: before.status, error: before.error })
    const failure = await deleteConversation(before.conversationId)
    isClearing = false
    if (signal.aborted) return
    if (!failure) return void (await resolveConversation())
    // Puts the transcript back. The page that may have been loading was aborted above, so its flag
    // must not come back with the rest.
    setState({ ...before, isLoadingMoreMessages: false, error: formatLoomwellError(failure) })
    await reread()
  }

  /** Answers why it is still there, if it is. */
  const deleteConversation = (conversationId: string | null): Promise<unknown> =>
    conversationId
      ? client
          .deleteChatConversation(conversationId)
          .catch((failure: unknown) => (isMissing(failure) ? undefined : failure))
      : Promise.resolve()

  session.signal.addEventListener('abort', () => {
    compaction.close()
    setState(EMPTY_SNAPSHOT, true)
  })

  return {
    store,
    ensureFreshResolve() {
      const isReading = awaited !== null && !awaited.aborted
      if (!getState().isStreaming && !isReading && !isClearing) void resolveConversation()
    },
    async refresh() {
      await resolveConversation()
    },
    async openConversation(conversationId) {
      await read(async (signal) => {
        const conversation = await load(conversationId)(signal)
        signal.throwIfAborted()
        // The old error goes once the other conversation is there, not while it is still being
        // loaded.
        setState({ error: null })
        return conversation
      }, onForegroundFailure)
    },
    loadMoreMessages,
    clear,
    submit: (...message) => !isClearing && turns.submit(...message),
    editUserMessage: turns.editUserMessage,
    steer: turns.steer,
    stop: turns.stop,
    registerOnTurnSettled(callback) {
      onTurnSettled = callback
      return () => {
        // A view that unmounts late must not remove the callback of the one that registered after
        // it.
        if (onTurnSettled === callback) onTurnSettled = null
      }
    },
    compact: compaction.request,
    closeCompactionSubscription: compaction.close,
  }
}
