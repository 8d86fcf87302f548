/*
 * Puts one conversation at a time into the store of a pane and gives running turns a port to the
 * same state. `resolve`, `open` and `reread` all pass through `read`, which ties the request to a
 * signal and hands the answer to `show`, and from there to the host. Reads and turns compete for
 * the same messages, so a turn that reports a status, or renews the conversation, aborts the read
 * under way. An aborted read answers false and changes nothing through `show`.
 */
import { latest } from '@shared/async/latest'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { TurnPort, TurnStatus } from '../turns/turnPort'
import { EMPTY_PAGE, PAGE_SIZE, renewPage } from './messagePages'
import type { ScopedChatCore } from './scopedChatTypes'

interface ShownConversationHost extends ScopedChatCore {
  receive(conversation: ChatConversation): void
  /** Another conversation comes on screen. */
  leave(): void
  onTurnEnded(): void
}

export interface ShownConversation {
  port: TurnPort
  show(conversation: ChatConversation): void
  /** Shows the conversation that the deployment keeps for the path. */
  resolve(): Promise<boolean>
  /** Shows another one. */
  open(conversationId: string): Promise<boolean>
  /** Shows the same one as the deployment has it by now; `isAnew` forgets the older pages. */
  reread(isAnew?: boolean): Promise<boolean>
  isReading(): boolean
  /** Ends the read under way: its answer would be out of date. */
  dropReads(): void
}

/** Which conversation a pane shows. Every read answers whether its conversation is on screen now. */
export function createShownConversation(host: ShownConversationHost): ShownConversation {
  const { client, clock, path, session, store } = host
  const { getState, setState } = store
  const reading = latest()
  let awaited: AbortSignal | null = null

  const load = (conversationId: string, signal: AbortSignal) =>
    client.getChatConversation(conversationId, signal, { limit: PAGE_SIZE })

  const port: TurnPort = {
    messages: () => getState().messages,
    show({ status, ...change }) {
      // Only a change with a status ends the read. Without one, the read goes on and `isStreaming`
      // keeps its value, because spreading undefined adds no field.
      if (status) reading.abort()
      setState({ ...change, ...(status && { isStreaming: isStreaming(status) }) })
    },
    // `messages` is taken out of the change on purpose: the list comes from `renewPage`, which
    // also knows the older pages already shown.
    renew(conversation, followed, { status, messages: _messages, ...change }) {
      const { conversationId, messages, messagesNextCursor, isStreaming: was } = getState()
      // A pane without an id counts as the same conversation, so messages shown before the first
      // answer are handed on to `renewPage`. For any other id the merge starts from an empty page,
      // which keeps two transcripts apart.
      const isSame = conversationId === null || conversationId === conversation.id
      const shown = isSame ? { messages, nextCursor: messagesNextCursor } : EMPTY_PAGE
      const page = renewPage(shown, conversation, followed)
      reading.abort()
      // `change` is spread first so that the fields below win over it.
      setState({
        ...change,
        status: 'ready',
        conversationId: conversation.id,
        messages: page.messages,
        messagesNextCursor: page.nextCursor,
        isLoadingMoreMessages: false,
        isStreaming: status ? isStreaming(status) : was,
        compactionState: conversation.compaction_state ?? 'idle',
      })
    },
    read: async (signal) => {
      const { conversationId } = getState()
      return conversationId ? load(conversationId, signal) : null
    },
    ended: host.onTurnEnded,
  }

  function show(conversation: ChatConversation) {
    // This must run before `receive`, while the store still holds the old id. A null id differs as
    // well, so `leave` also runs for the first conversation.
    if (conversation.id !== getState().conversationId) host.leave()
    host.receive(conversation)
  }

  async function read(
    from: (signal: AbortSignal) => Promise<ChatConversation>,
    onFailure: (failure: unknown) => void,
  ): Promise<boolean> {
    const signal = (awaited = reading(session.signal))
    try {
      const conversation = await from(signal)
      // The answer may arrive after the abort. Throwing here leads to the catch below, which then
      // stays silent and answers false.
      signal.throwIfAborted()
      show(conversation)
      return true
    } catch (failure) {
      if (!signal.aborted) onFailure(failure)
      return false
    } finally {
      // A newer read may have put its own signal here by now, and that one must stay.
      if (awaited === signal) awaited = null
    }
  }

  const onBackgroundFailure = (failure: unknown) =>
    console.warn(
      '[app-side-chat] Background conversation refresh failed; keeping existing state.',
      failure,
    )

  // A pane that is ready stays ready and only gains the error, so its conversation remains on
  // screen.
  const onFailure = (failure: unknown) =>
    setState(({ status }) => ({
      status: status === 'ready' ? status : 'error',
      error: formatLoomwellError(failure),
    }))

  // With a conversation on screen this asks once and only logs a failure. Otherwise the pane shows
  // 'resolving' and the request goes through `readUntilAnswered`.
  async function resolve() {
    if (session.signal.aborted) return false
    const isBackground = getState().status === 'ready'
    if (!isBackground) setState({ status: 'resolving', error: null })
    const find = () => client.resolveScopedChatConversation(path, PAGE_SIZE)
    return isBackground
      ? read(find, onBackgroundFailure)
      : read((signal) => readUntilAnswered(find, signal, clock), onFailure)
  }

  return {
    port,
    show,
    resolve,
    open: (conversationId) =>
      read(async (signal) => {
        // Each failed attempt shows its error at once, then throws it again so that
        // `readUntilAnswered` can decide whether to go on.
        const attempt = () =>
          load(conversationId, signal).catch((failure: unknown) => {
            // It is asked for again as long as the deployment is only away.
            if (!signal.aborted) onFailure(failure)
            throw failure
          })
        const conversation = await readUntilAnswered(attempt, signal, clock)
        // Removes the error that an earlier attempt may have left.
        setState({ error: null })
        return conversation
      }, onFailure),
    reread(isAnew) {
      const { conversationId } = getState()
      if (!conversationId) return resolve()
      return read(async (signal) => {
        const conversation = await load(conversationId, signal)
        // Has to come before the messages are emptied, or a dropped read would still clear the
        // transcript.
        signal.throwIfAborted()
        if (isAnew) setState({ messages: [] })
        return conversation
      }, onBackgroundFailure)
    },
    // An aborted read keeps its signal in `awaited` until its promise settles, so both conditions
    // are needed.
    isReading: () => awaited !== null && !awaited.aborted,
    dropReads: reading.abort,
  }
}

const isStreaming = (status: TurnStatus): boolean => status === 'streaming'
