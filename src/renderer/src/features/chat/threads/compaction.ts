/*
 * Keeps track of whether the conversation on screen is being compacted, and brings in its
 * transcript afterwards. A store subscription starts a new watch when the conversation or the
 * connection changes, and ends the old one. The marker follows compaction_state in the
 * conversation's list row, so events, the timeout and the command itself work through that row
 * instead of setting the marker on. Events and the timeout lead to a debounced refresh, which puts
 * a fresh row into the list and hands the conversation to the turns.
 */
import { latest } from '@shared/async/latest'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { createChatClient, type ChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { parseConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import type { Connection } from '@renderer/services/session/connection'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import { isCompactionRunning } from '../compactionState'
import { readUntil, soonMs } from '../turns/readUntil'
import type { ChatThreadState } from './chatSessionTypes'
import type { ConversationList } from './conversationList'
import { activeConversationId, activeThread } from './selectors'
import type { CompactionActions, CompactionState } from './specialActionTypes'
import type { ThreadTurns } from './threadTurns'

/** How long a compaction may run without a word before it counts as over. */
const COMPACTING_MARKER_TIMEOUT_MS = 120_000
/**
 * Each further request starts the wait again: events at 0, 300 and 600 ms lead to one reading, at
 * 1000 ms.
 */
const COMPACTION_REFRESH_DEBOUNCE_MS = 400

const IDLE: CompactionState = { isCompacting: false, isUnchanged: false }

interface CompactionPorts extends Pick<WorkspacePorts, 'connection' | 'status'> {
  list: ConversationList
  turns: ThreadTurns
}

/** The deployment shortens a conversation in its own time and tells when it is done. */
export function createThreadCompaction(
  store: StoreApi<ChatThreadState>,
  { connection, status, list, turns }: CompactionPorts,
): CompactionActions {
  const compaction = createStore<CompactionState>(() => IDLE)
  const watching = latest()
  let watched: { conversationId: string | null; current: Connection | null } | null = null

  store.subscribe((state) => {
    const conversationId = activeConversationId(state)
    const current = connection()
    // The store also changes with drafts and streamed answers. Without this check each such change
    // would reset the state to idle and subscribe to the events anew.
    if (watched?.conversationId === conversationId && watched.current === current) return
    watched = { conversationId, current }
    watching.abort()
    compaction.setState(IDLE)
    if (conversationId && current) watch(conversationId, current, watching(current.session.signal))
  })

  /** Follows the conversation on screen, until another one takes its place. */
  function watch(conversationId: string, current: Connection, signal: AbortSignal) {
    const { clock, conversationEvents } = current
    const client = createChatClient(current.transport)
    const reading = latest()
    let cancelRefresh = () => {}
    // Doubles as the flag that a run has been noticed: null means that the row last read as not
    // running.
    let cancelMarker: (() => void) | null = null

    const refreshSoon = () => {
      cancelRefresh()
      cancelRefresh = clock.after(COMPACTION_REFRESH_DEBOUNCE_MS, () => {
        refresh(conversationId, current, client, reading(signal)).then(
          (isShown) => isShown || refreshSoon(),
          () => undefined, // Only a newer reading ends it.
        )
      })
    }

    /** Says that the chat is being compacted until word of the end comes, but not for ever. */
    function mark() {
      const row = store.getState().chatConversations.find(({ id }) => id === conversationId)
      const isRunning = isCompactionRunning(row?.compaction_state)
      // Runs on every store change, so an unchanged answer must leave the timer alone; otherwise
      // the 120 seconds would begin again with each change.
      if (isRunning === (cancelMarker !== null)) return
      cancelMarker?.()
      cancelMarker = isRunning ? clock.after(COMPACTING_MARKER_TIMEOUT_MS, giveUp) : null
      compaction.setState({ isCompacting: isRunning })
    }
    // Leaves cancelMarker set, so a row that still says it runs does not raise the marker again.
    // The row must first read as not running.
    function giveUp() {
      compaction.setState({ isCompacting: false })
      refreshSoon()
    }

    const leaveStore = store.subscribe((state, before) => {
      mark()
      if (activeThread(state).messages.length !== activeThread(before).messages.length)
        compaction.setState({ isUnchanged: false })
    })
    const leaveRoom = conversationEvents.subscribeToConversationChatEvents(conversationId, {
      // It may have ended before anybody listened.
      onOpen: () => cancelMarker && refreshSoon(),
      onSyncRequired: refreshSoon,
      onEvent({ type, payload }) {
        if (type !== 'compaction_status') return
        if (payload.state === 'failed')
          status.showError('Compacting this conversation failed. You can run /compact again.')
        // Only an explicit false counts; an event without the field leaves isUnchanged as it is.
        if (payload.state === 'completed' && payload.changed === false)
          compaction.setState({ isUnchanged: true })
        refreshSoon()
      },
      onError: (message) => console.warn('[chat] chat-channel event socket failed.', message),
    })
    signal.addEventListener('abort', () => {
      cancelRefresh()
      cancelMarker?.()
      leaveStore()
      leaveRoom()
    })
    // The row may already say that a compaction runs when the chat comes on screen, with no store
    // change to follow.
    mark()
  }

  /** Shows the conversation as it is by now, unless something else happened to it meanwhile. */
  async function refresh(
    conversationId: string,
    { clock }: Connection,
    client: ChatClient,
    signal: AbortSignal,
  ): Promise<boolean> {
    const { messages } = activeThread(store.getState())
    const port = { read: () => client.getChatConversation(conversationId, signal) }
    const conversation = await readUntil({ clock, port }, soonMs, () => true, signal)
    if (!conversation) return true
    const row = parseConversationSummary(conversation)
    // Comes before the checks below, because the marker needs the new row even when the transcript
    // is not taken.
    if (row) list.put(row)
    const now = activeThread(store.getState())
    // The end of a turn brings the transcript by itself.
    if (now.status === 'streaming') return true
    // Compared by identity: another array means that the transcript changed during the reading.
    // False makes refreshSoon read again.
    if (now.messages !== messages) return false
    turns.receive(conversation)
    return true
  }

  return {
    compaction,
    async compactActiveConversation(instructions) {
      const current = connection()
      if (!current) throw new Error('Log in before compacting a conversation.')
      const conversationId = activeConversationId(store.getState())
      if (!conversationId) throw new Error('Start a conversation before compacting it.')
      // Cleared before the request, since the event that sets it may arrive before the answer
      // does.
      compaction.setState({ isUnchanged: false })
      const client = createChatClient(current.transport)
      const { compaction_state } = await client.compactChatConversation(
        conversationId,
        instructions,
      )
      // An answer that comes after the session has ended must not reach the list.
      current.session.signal.throwIfAborted()
      list.update((rows) =>
        rows.map((row) => (row.id === conversationId ? { ...row, compaction_state } : row)),
      )
    },
  }
}
