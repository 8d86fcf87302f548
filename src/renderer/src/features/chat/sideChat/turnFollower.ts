import { latest } from '@shared/async/latest'
import {
  type ChatMessage,
  type LiveTurnCallbacks,
  type LiveTurnHost,
  buildLiveTurnCallbacks,
  hasAnswerText,
  replacePendingMessage,
} from '@renderer/features/transcript'
import {
  isTerminalHydrationError,
  type ChatControlFunctions,
  type ChatStreamCallbacks,
  type ChatStreamEventMeta,
} from '@renderer/services/chatStream'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { finishScopedTurn } from './messagePages'
import type { ScopedChatCore, ScopedChatSessionSnapshot } from './scopedChatTypes'

export interface TurnHost extends ScopedChatCore {
  /** Whatever is being read is out of date as soon as a turn begins or ends. */
  dropReads(): void
  /** Shows the conversation as the deployment has it by now. Answers whether it could be read. */
  reread(): Promise<boolean>
  onTurnSettled(): void
}

export interface TurnFailure {
  change: Partial<ScopedChatSessionSnapshot>
  /** The deployment may still be at work on the turn. */
  mayGoOn: boolean
}

export interface TurnStart {
  turn: LiveTurnHost['turn']
  /** The transcript with the message that shows the turn. */
  messages: readonly ChatMessage[]
  stream(callbacks: ChatStreamCallbacks, signal: AbortSignal): Promise<ChatConversation>
  /** What the pane shows instead of the turn when its stream fails. */
  onFailure(failure: unknown, messages: readonly ChatMessage[]): TurnFailure
}

interface FollowedTurn {
  pendingId: string
  live: LiveTurnCallbacks
  controls: ChatControlFunctions | null
}

export const NO_TURN = {
  isStreaming: false,
  canSteer: false,
  connectionStatus: null,
} satisfies Partial<ScopedChatSessionSnapshot>

export interface TurnFollower {
  follow(start: TurnStart): Promise<void>
  /** Ends the stream for somebody who replaces the turn's message. */
  drop(): void
  /** Ends the stream. What was written of the answer stays. */
  leave(): void
  current(): Readonly<FollowedTurn> | null
}

/** Follows one turn at a time from its first word to the stored answer. */
export function createTurnFollower(host: TurnHost): TurnFollower {
  const { clock, nextFrame, session, store } = host
  const streaming = latest()
  let current: FollowedTurn | null = null

  function drop() {
    streaming.abort()
    current = null
  }

  function leave() {
    if (!current) return
    const { live, pendingId } = current
    live.paintPendingAnswer()
    drop()
    store.setState(({ messages }) => ({ ...NO_TURN, messages: settled(messages, pendingId) }))
  }

  function callbacksOf(followed: FollowedTurn, signal: AbortSignal): ChatStreamCallbacks {
    const { callbacks } = followed.live
    return {
      ...callbacks,
      onControlReady(controls) {
        if (signal.aborted) return
        followed.controls = controls
        store.setState({ canSteer: true })
      },
      onConnectionStatus(connectionStatus) {
        if (signal.aborted) return
        store.setState({ connectionStatus })
        callbacks.onConnectionStatus(connectionStatus)
      },
    }
  }

  /** A new conversation has no id here until its first turn has ended. */
  function isOfPane(meta?: ChatStreamEventMeta): boolean {
    const { conversationId } = store.getState()
    return !meta?.conversationId || !conversationId || meta.conversationId === conversationId
  }

  async function follow({ turn, messages, stream, onFailure }: TurnStart) {
    const { pendingId } = turn
    const signal = streaming(session.signal)
    const live = buildLiveTurnCallbacks({
      turn,
      clock,
      nextFrame,
      isCurrent: (meta) => !signal.aborted && isOfPane(meta),
      pendingMessage: () => store.getState().messages.find(({ id }) => id === pendingId),
      showPendingMessage: (message) =>
        store.setState((now) => ({
          messages: replacePendingMessage(now.messages, pendingId, message),
        })),
    })
    const followed = (current = { pendingId, live, controls: null })
    host.dropReads()
    store.setState({ ...NO_TURN, isStreaming: true, error: null, messages })

    const outcome = await stream(callbacksOf(followed, signal), signal).then(
      (conversation) => ({ conversation }),
      (failure: unknown) => ({ failure }),
    )
    live.cancelScheduledStreamPaint()
    if (signal.aborted) return
    host.dropReads()
    if ('conversation' in outcome) finish(pendingId, outcome.conversation)
    else if (isTerminalHydrationError(outcome.failure)) {
      leave()
      host.onTurnSettled()
      void host.reread()
    } else {
      const { change, mayGoOn } = onFailure(outcome.failure, store.getState().messages)
      current = null
      store.setState({ ...NO_TURN, ...change })
      if (mayGoOn) void host.reread()
    }
  }

  function finish(pendingId: string, conversation: ChatConversation) {
    current = null
    store.setState(({ messages }) => ({
      ...NO_TURN,
      conversationId: conversation.id,
      messages: finishScopedTurn(messages, pendingId, conversation),
    }))
    host.onTurnSettled()
  }

  return { follow, drop, leave, current: () => current }
}

/** Turns a message that showed a running turn into an ordinary one, if there is anything to read. */
const settled = (messages: readonly ChatMessage[], pendingId: string): readonly ChatMessage[] =>
  messages.flatMap((message) => {
    if (message.id !== pendingId) return [message]
    return hasAnswerText(message) ? [{ ...message, state: undefined, statusNote: undefined }] : []
  })
