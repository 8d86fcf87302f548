import { uniqueId } from '@shared/ids/uniqueId'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import { openEventsSocket } from '../../sockets/eventsSocket'
import type { ReconnectingSocketHandle } from '../../sockets/reconnectingSocket'
import type { AgentRunFrame } from '../agentRuns/frames'
import { openLegacyAgentRunStream } from '../agentRuns/legacyStream'
import {
  advanceAgentRunCursor,
  startCursors,
  subscriptionsOf,
  type AgentRunStreamHandle,
  type AgentRunStreamOptions,
  type RunCursors,
} from '../agentRuns/stream'
import { assertSubscribable, serializeSubscribe } from '../agentRuns/subscribe'
import { recoveryFrame } from '../agentRuns/subscriptionFrames'
import type { StreamContext } from '../streamContext'
import {
  announcesRuns,
  isAgreed,
  NOTHING_AGREED,
  unwrapRunFrame,
  type RoomAgreement,
} from './roomAgreement'

export interface ConversationChatEvent {
  type: string
  payload: JsonRecord
}

export interface ChatEventListener {
  /** The deployment listens to us now: what happened before has to be read. */
  onOpen?(): void
  onEvent?(event: ConversationChatEvent): void
  /** Events were lost for good; the conversation has to be read anew. */
  onSyncRequired?(): void
  onError?(message: string): void
}

type RunListener = Omit<AgentRunStreamOptions, 'mode' | 'conversationId'>

export interface ConversationRoom {
  hearChat(listener: ChatEventListener): () => void
  followRuns(listener: RunListener): AgentRunStreamHandle
}

const CHAT_FAILURE = 'Realtime chat event socket failed.'
const FRAME_FAILURE = 'Agent Run event frame failed validation.'

/**
 * One socket for everybody in the window who listens to one conversation. It asks for the union of what
 * they need and resumes where they are after every reconnection.
 */
export function createConversationRoom(
  conversationId: string,
  context: StreamContext,
  onEmpty: () => void,
): ConversationRoom {
  const chatListeners = new Set<ChatEventListener>()
  const runListeners = new Set<RunListener>()
  let socket: ReconnectingSocketHandle | null = null
  /** Carries the runs on deployments whose rooms do not. */
  let legacy: AgentRunStreamHandle | null = null
  /** Null until the present socket has sent its first frame. */
  let agreement: RoomAgreement | null = null
  let acknowledged = false
  let chatCursor: number | null = null
  let statusCursor = 0
  let runCursors: RunCursors = new Map()

  function connect() {
    socket?.close()
    closeLegacy()
    agreement = null
    socket = openEventsSocket(
      {
        session: context.session,
        subscription,
        onAck,
        onSyncRequired: (channel) => {
          if (channel === 'chat') tell(chatListeners, (listener) => listener.onSyncRequired?.())
        },
        onEvent(frame) {
          if (frame.channel === 'chat') onChatEvent(frame)
          if (frame.channel === 'agent_runs' && runListeners.size > 0) onRunFrame(frame)
        },
        onInvalidMessage: (data) => recover(data),
        onError,
      },
      context,
    )
  }

  function subscription() {
    const followsRuns = runListeners.size > 0
    const request = followsRuns
      ? serializeSubscribe({
          request_id: uniqueId(),
          mode: 'conversation',
          conversation_id: conversationId,
          after_status_seq: statusCursor,
          subscriptions: subscriptionsOf(runCursors),
        })
      : null
    acknowledged = false
    agreement = { ...NOTHING_AGREED, request }
    return {
      channels: [
        ...(chatListeners.size > 0 ? ['chat'] : []),
        ...(followsRuns ? ['agent_runs'] : []),
      ],
      conversation_id: conversationId,
      cursors: chatCursor === null ? {} : { chat: chatCursor },
      ...(request && { agent_runs: request }),
    }
  }

  function onAck(frame: JsonRecord) {
    acknowledged = true
    if (isRecord(frame.cursors)) raiseChatCursor(frame.cursors.chat)
    tell(chatListeners, (listener) => listener.onOpen?.())
    if (!agreement?.request) return
    agreement = { ...agreement, carriesRuns: announcesRuns(frame) }
    if (!agreement.carriesRuns) fallBack()
  }

  function onChatEvent(frame: JsonRecord) {
    raiseChatCursor(frame.cursor)
    const event = {
      type: textOf(frame.type) ?? '',
      payload: isRecord(frame.payload) ? frame.payload : {},
    }
    tell(chatListeners, (listener) => listener.onEvent?.(event))
  }

  function onRunFrame(outer: JsonRecord) {
    const frame = unwrapRunFrame(outer)
    if (!frame || !agreement || !isAgreed(frame, agreement)) return recover(outer.payload)
    if (frame.type === 'agent_run_subscribe_ack') {
      agreement = { ...agreement, carriesRuns: true, ack: frame }
      closeLegacy()
    }
    deliver(frame)
  }

  function deliver(frame: AgentRunFrame) {
    runCursors = advanceAgentRunCursor(runCursors, frame)
    if (frame.type === 'agent_run_conversation_status' && frame.status_seq === statusCursor + 1) {
      statusCursor = frame.status_seq
    }
    const runId = 'run_id' in frame ? frame.run_id : null
    tell(runListeners, (listener) => {
      const follows = listener.subscriptions.some((subscription) => subscription.runId === runId)
      if (runId === null || follows) listener.onFrame(frame)
    })
  }

  function recover(message: unknown) {
    const subscriptions = subscriptionsOf(runCursors)
    deliver(
      recoveryFrame(message, { subscriptions, conversation_id: conversationId }, FRAME_FAILURE),
    )
  }

  function onError(message: string, code?: string) {
    const runsAreUnknown = code === 'invalid_channels' && agreement?.carriesRuns === null
    if (runsAreUnknown && runListeners.size > 0 && chatListeners.size === 0) {
      socket?.close()
      socket = null
      return fallBack()
    }
    tell(runListeners, (listener) => listener.onError?.(new Error(message)))
    tell(chatListeners, (listener) => listener.onError?.(CHAT_FAILURE))
  }

  function fallBack() {
    closeLegacy()
    if (runCursors.size === 0) return
    legacy = openLegacyAgentRunStream(
      {
        mode: 'chat',
        conversationId,
        subscriptions: [...runCursors].map(([runId, afterSeq]) => ({ runId, afterSeq })),
        afterStatusSeq: statusCursor,
        onFrame: deliver,
        onError: (error) => tell(runListeners, (listener) => listener.onError?.(error)),
      },
      context,
    )
  }

  function closeLegacy() {
    legacy?.close()
    legacy = null
  }

  function raiseChatCursor(cursor: unknown) {
    if (typeof cursor !== 'number' || !Number.isInteger(cursor)) return
    if (cursor >= 0 && cursor > (chatCursor ?? -1)) chatCursor = cursor
  }

  function afterLeaving() {
    if (chatListeners.size + runListeners.size > 0) return connect()
    socket?.close()
    closeLegacy()
    onEmpty()
  }

  return {
    hearChat(listener) {
      const needsChannel = chatListeners.size === 0 && agreement !== null
      chatListeners.add(listener)
      if (!socket || needsChannel) connect()
      else if (acknowledged) {
        queueMicrotask(() => {
          if (chatListeners.has(listener)) listener.onOpen?.()
        })
      }
      return () => {
        if (chatListeners.delete(listener)) afterLeaving()
      }
    },

    followRuns(options) {
      const runIds = options.subscriptions.map(({ runId }) => runId)
      assertSubscribable(runIds)
      assertSubscribable([...new Set([...runCursors.keys(), ...runIds])])

      const listener = { ...options }
      runListeners.add(listener)
      runCursors = new Map([...runCursors, ...startCursors(options.subscriptions)])
      if (options.afterStatusSeq === 0) statusCursor = 0
      else statusCursor = Math.max(statusCursor, options.afterStatusSeq ?? 0)
      // Who joins after the first frame needs an acknowledgement and a replay that it can follow.
      if (!socket || agreement) connect()

      return {
        isOpen: () => (socket ?? legacy)?.isOpen() ?? false,
        getCursors: () => runCursors,
        close() {
          if (!runListeners.delete(listener)) return
          const followed = new Set(
            [...runListeners].flatMap(({ subscriptions }) =>
              subscriptions.map(({ runId }) => runId),
            ),
          )
          runCursors = new Map([...runCursors].filter(([runId]) => followed.has(runId)))
          afterLeaving()
        },
      }
    },
  }
}

/** Tells those who listen now: who leaves meanwhile is left alone, who joins is not told. */
function tell<Listener>(listeners: ReadonlySet<Listener>, run: (listener: Listener) => void) {
  for (const listener of new Set(listeners)) if (listeners.has(listener)) run(listener)
}
