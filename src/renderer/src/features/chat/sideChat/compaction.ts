/*
 * Follows the compaction of the conversation that a side chat shows and keeps its state in the
 * store. There is at most one watch at a time, which listens to the conversation's events and
 * reads the conversation again after a report. States set by a watch pass through setState to
 * follow, which closes the watch once the compaction no longer runs. A watch has two timers, one
 * for the next read and one for a compaction that never reports its end.
 */
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { isCompactionRunning } from '../compactionState'
import { PAGE_SIZE } from './messagePages'
import type { ScopedChatCore } from './scopedChatTypes'

/**
 * Another report restarts this wait, so that a burst of them leads to a single read.
 */
const COMPACTION_REFRESH_DEBOUNCE_MS = 400
const COMPACTION_REFRESH_RETRY_MS = 2000
/**
 * Counts failed reads in a row, as a successful one resets the count. The first and second failure
 * plan another read, the third sets the state to failed.
 */
const COMPACTION_REFRESH_MAX_ATTEMPTS = 3
/** How long a compaction may run without a word. */
const COMPACTING_MARKER_TIMEOUT_MS = 120_000
const COMPACTING_MARKER_GRACE_MS = 30_000

interface CompactionHost extends ScopedChatCore {
  show(conversation: ChatConversation): void
}

export interface Compaction {
  request(instructions: string | null): Promise<void>
  /** Watches the conversation that is shown while it is being compacted, and no other. */
  follow(): void
  close(): void
}

/** The deployment shortens a conversation in its own time and tells when it is done. */
export function createCompaction(host: CompactionHost): Compaction {
  const { client, session, store } = host
  let watch: { conversationId: string; close(): void } | null = null

  function close() {
    watch?.close()
    watch = null
  }

  function open(conversationId: string) {
    close()
    watch = { conversationId, close: watchCompaction(conversationId, host, setState) }
  }

  // Can be called after any change of state or conversation: it opens, keeps or closes the watch
  // as the store demands. A watch on the same conversation is kept, and its timers run on.
  function follow() {
    const { compactionState, conversationId } = store.getState()
    if (!conversationId || !isCompactionRunning(compactionState)) close()
    else if (watch?.conversationId !== conversationId) open(conversationId)
  }

  function setState(compactionState: string) {
    // The store comes first because follow reads the state back from it. A state such as idle
    // thereby closes the very watch that reported it.
    store.setState({ compactionState })
    follow()
  }

  store.subscribe(({ compactionNotice, messages }, before) => {
    // Setting the notice to null runs this subscriber once more, which then finds no notice and
    // stops.
    if (compactionNotice && messages.length !== before.messages.length)
      store.setState({ compactionNotice: null })
  })

  return {
    close,
    follow,
    async request(instructions) {
      const { conversationId } = store.getState()
      if (session.signal.aborted) throw new Error('Log in before compacting a conversation.')
      if (!conversationId) throw new Error('Start a conversation before compacting it.')
      const answer = await client.compactChatConversation(conversationId, instructions)
      // The pane may have moved to another conversation during the request, and this answer must
      // not mark that one.
      if (store.getState().conversationId !== conversationId) return
      store.setState({ compactionState: answer.compaction_state ?? 'idle', compactionNotice: null })
      // Whatever the state: a short conversation is done before anybody listens.
      open(conversationId)
    },
  }
}

/** Reads the conversation after every report, until the returned function is called. */
function watchCompaction(
  conversationId: string,
  { client, clock, conversationEvents, show, store }: CompactionHost,
  setState: (compactionState: string) => void,
): () => void {
  // Ends with the watch: it cancels a read in flight and marks later results as void.
  const life = new AbortController()
  const { signal } = life
  let failures = 0
  let cancelRefresh: (() => void) | null = null
  let cancelMarker = clock.after(COMPACTING_MARKER_TIMEOUT_MS, () => void endMarker())

  function refreshSoon(delay = COMPACTION_REFRESH_DEBOUNCE_MS) {
    cancelRefresh?.()
    cancelRefresh = clock.after(delay, () => {
      cancelRefresh = null
      void refresh()
    })
  }

  async function refresh() {
    // Kept to compare by identity after the read. If the messages were replaced meanwhile, the
    // answer may be older than what is shown, so it is dropped and another read is planned.
    const { messages } = store.getState()
    try {
      const page = { limit: PAGE_SIZE }
      const conversation = await client.getChatConversation(conversationId, signal, page)
      signal.throwIfAborted()
      failures = 0
      const now = store.getState()
      // While a turn streams, just the compaction state is taken over and the messages are left to
      // the turn.
      if (now.isStreaming) setState(conversation.compaction_state ?? 'idle')
      else if (now.messages === messages) show(conversation)
      else refreshSoon()
    } catch (failure) {
      if (!signal.aborted) retry(failure)
    }
  }

  function retry(failure: unknown) {
    failures += 1
    if (failures < COMPACTION_REFRESH_MAX_ATTEMPTS) {
      const attempt = `attempt ${failures}`
      console.warn(`[app-side-chat] Compaction refresh failed (${attempt}); retrying.`, failure)
      return refreshSoon(COMPACTION_REFRESH_RETRY_MS)
    }
    console.warn('[app-side-chat] Compaction refresh failed repeatedly; giving up.', failure)
    setState('failed')
  }

  /** The report may have been lost, so the conversation itself is asked first. */
  async function endMarker() {
    // With a read already planned, none is started here. Otherwise this read may close the watch,
    // plan another one after a failure, or find the compaction still running, in which case the
    // marker is cleared below.
    if (!cancelRefresh) await refresh()
    if (signal.aborted) return
    if (cancelRefresh) {
      cancelMarker = clock.after(COMPACTING_MARKER_GRACE_MS, () => void endMarker())
      return
    }
    console.warn('[app-side-chat] Compaction never reported completion; clearing the marker.')
    setState('idle')
  }

  const leave = conversationEvents.subscribeToConversationChatEvents(conversationId, {
    // It may have ended before anybody listened.
    onOpen: () => refreshSoon(),
    onSyncRequired: () => refreshSoon(),
    onEvent({ type, payload }) {
      if (type !== 'compaction_status') return
      if (payload.state === 'failed') return setState('failed')
      // Set before the read, which brings the new state but not whether anything was shortened.
      if (payload.state === 'completed' && payload.changed === false)
        store.setState({ compactionNotice: 'unchanged' })
      refreshSoon()
    },
    onError: (message) =>
      console.warn('[app-side-chat] chat-channel event socket failed.', message),
  })

  return () => {
    life.abort()
    cancelRefresh?.()
    cancelMarker()
    leave()
  }
}
