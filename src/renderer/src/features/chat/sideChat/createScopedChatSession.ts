/*
 * Assembles one side chat from four parts around a single store: the shown conversation, its
 * turns, its older messages and its compaction. The conversation is created first and names the
 * turns and the compaction just inside its callbacks, so these must not run before all parts
 * exist. Clearing stops the four parts before it empties the store, so that no late answer fills
 * it again.
 */
import { createStore } from 'zustand/vanilla'
import { formatLoomwellError, isNotFound } from '@renderer/services/loomwell/transport'
import { createOwnAttachments } from '../composer/attachments/attachmentStores'
import { createCompaction } from './compaction'
import { createOlderMessages } from './olderMessages'
import {
  EMPTY_SNAPSHOT,
  NO_TURN,
  type ScopedChatCore,
  type ScopedChatPorts,
  type ScopedChatSession,
  type ScopedChatSessionSnapshot,
} from './scopedChatTypes'
import { createScopedTurns } from './scopedTurns'
import { createShownConversation } from './shownConversation'

export function createScopedChatSession(path: string, ports: ScopedChatPorts): ScopedChatSession {
  const store = createStore<ScopedChatSessionSnapshot>(() => EMPTY_SNAPSHOT)
  const core: ScopedChatCore = { ...ports, path, store }
  let isClearing = false
  let settledCallback: (() => void) | null = null

  const conversation = createShownConversation({
    ...core,
    receive(read) {
      turns.receive(read)
      compaction.follow()
    },
    leave() {
      turns.drop()
      store.setState(NO_TURN)
    },
    onTurnEnded() {
      const hasCallback = settledCallback !== null
      console.debug('[app-refresh] turn settled', { path, hasCallback })
      settledCallback?.()
    },
  })
  const turns = createScopedTurns({ ...core, ...conversation })
  const older = createOlderMessages({ ...core, ...conversation })
  const compaction = createCompaction({ ...core, ...conversation })

  ports.session.signal.addEventListener('abort', () => {
    compaction.close()
    // The second argument replaces the whole state instead of merging into it.
    store.setState(EMPTY_SNAPSHOT, true)
  })

  async function clear() {
    if (isClearing) return
    turns.drop()
    conversation.dropReads()
    older.drop()
    compaction.close()
    const before = store.getState()
    isClearing = true
    // The pane is emptied before the deletion is answered; the former snapshot is kept in case it
    // fails.
    store.setState({ ...EMPTY_SNAPSHOT, status: before.status, error: before.error })
    const failure = await deleteConversation(before.conversationId)
    isClearing = false
    // The id was set to null above, so any id found now belongs to a conversation opened
    // meanwhile, which must stay.
    const hasMovedOn = ports.session.signal.aborted || store.getState().conversationId !== null
    if (hasMovedOn) return
    if (!failure) return void (await conversation.resolve())
    // The dropped load of older messages leaves its flag alone once aborted, so a restored true
    // would block paging for good.
    store.setState({ ...before, isLoadingMoreMessages: false, error: formatLoomwellError(failure) })
    await conversation.reread()
  }

  /** Returns why the conversation is still there, if it is. */
  async function deleteConversation(conversationId: string | null): Promise<unknown> {
    try {
      if (conversationId) await ports.client.deleteChatConversation(conversationId)
    } catch (failure) {
      // A conversation that is already gone counts as deleted.
      if (!isNotFound(failure)) return failure
    }
    return null
  }

  return {
    store,
    attachments: createOwnAttachments(),
    start() {
      compaction.follow()
      const isBusy = store.getState().isStreaming || conversation.isReading() || isClearing
      if (!isBusy) void conversation.resolve()
      // A view that leaves ends the compaction watch but not a running turn.
      return compaction.close
    },
    async refresh() {
      await conversation.resolve()
    },
    async openConversation(conversationId) {
      await conversation.open(conversationId)
    },
    loadMoreMessages: older.loadMoreMessages,
    clear,
    // Clearing keeps the status, which may be ready, so the turns alone would accept a message
    // here.
    submit: (...message) => !isClearing && turns.submit(...message),
    editUserMessage: turns.editUserMessage,
    steer: turns.steer,
    stop: turns.stop,
    registerOnTurnSettled(callback) {
      settledCallback = callback
      return () => {
        // If a second view has registered since, the first one's removal leaves that callback in
        // place.
        if (settledCallback === callback) settledCallback = null
      }
    },
    compact: compaction.request,
  }
}
