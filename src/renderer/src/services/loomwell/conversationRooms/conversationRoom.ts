/*
 * Shares one event socket among the chat listeners and run followers of a conversation. The two
 * halves, `chat` and `runs`, hold the listeners and cursors; this code decides when to connect,
 * reconnect or close and hands each frame to the half it concerns. What a socket carries is
 * settled when it subscribes, so a change in who listens can mean a new socket. `stage` tells
 * whether a newcomer can still be included in the present one.
 */
import { openEventsSocket } from '../../sockets/eventsSocket'
import type { ReconnectingSocketHandle } from '../../sockets/reconnectingSocket'
import type { AgentRunStreamHandle } from '../agentRuns/stream'
import type { StreamContext } from '../streamContext'
import { createRoomChat, type ChatEventListener } from './roomChat'
import { createRoomRuns, type RunListener } from './roomRuns'
import { tell } from './tell'

const CHAT_FAILURE = 'Realtime chat event socket failed.'

export interface ConversationRoom {
  hearChat(listener: ChatEventListener): () => void
  followRuns(listener: RunListener): AgentRunStreamHandle
}

/**
 * One socket for everybody in the window who listens to one conversation. It asks for the union of what
 * they need and resumes where they are after every reconnection.
 */
export function createConversationRoom(
  conversationId: string,
  context: StreamContext,
  onEmpty: () => void,
): ConversationRoom {
  const chat = createRoomChat()
  const runs = createRoomRuns(conversationId, context)
  let socket: ReconnectingSocketHandle | null = null
  /** How far the present socket has come. */
  let stage: 'connecting' | 'subscribed' | 'acknowledged' = 'connecting'

  // Replaces whatever is open, a legacy run stream included.
  function connect() {
    close()
    stage = 'connecting'
    socket = openEventsSocket(
      {
        session: context.session,
        // Reads listeners and cursors at the moment of subscribing. Whoever joins while the stage
        // is still 'connecting' is therefore included without another connection.
        subscription() {
          stage = 'subscribed'
          const agent_runs = runs.request()
          return {
            channels: [
              ...(chat.listeners.size > 0 ? ['chat'] : []),
              ...(agent_runs ? ['agent_runs'] : []),
            ],
            conversation_id: conversationId,
            cursors: chat.cursors(),
            ...(agent_runs && { agent_runs }),
          }
        },
        onAck(frame) {
          stage = 'acknowledged'
          chat.onAck(frame)
          runs.onAck(frame)
        },
        onSyncRequired(channel) {
          if (channel === 'chat') tell(chat.listeners, (listener) => listener.onSyncRequired?.())
        },
        onEvent(frame) {
          if (frame.channel === 'chat') chat.onEvent(frame)
          if (frame.channel === 'agent_runs') runs.onEvent(frame)
        },
        onInvalidMessage: runs.recover,
        onError,
      },
      context,
    )
  }

  function onError(message: string, code?: string) {
    // The refusal can be blamed on the run channel only if no chat was asked for. Then runs move
    // to their own stream; otherwise everybody hears of the error.
    const onlyRunsAreRefused =
      code === 'invalid_channels' && stage === 'subscribed' && chat.listeners.size === 0
    if (onlyRunsAreRefused) {
      close()
      return runs.openLegacy()
    }
    tell(runs.listeners, (listener) => listener.onError?.(new Error(message)))
    tell(chat.listeners, (listener) => listener.onError?.(CHAT_FAILURE))
  }

  function close() {
    socket?.close()
    socket = null
    runs.closeLegacy()
  }

  function afterLeaving() {
    // Connects anew for those who remain, so that the subscription no longer asks for what the
    // leaver needed.
    if (chat.listeners.size + runs.listeners.size > 0) return connect()
    close()
    onEmpty()
  }

  return {
    hearChat(listener) {
      // Has to be worked out before the listener is added, since the first chat listener is the
      // one whose channel the socket lacks.
      const needsChannel = chat.listeners.size === 0 && stage !== 'connecting'
      chat.listeners.add(listener)
      if (!socket || needsChannel) connect()
      else if (stage === 'acknowledged') {
        // The acknowledgement has already passed, so the newcomer gets its `onOpen` separately:
        // after `hearChat` has returned, and not if it has left by then.
        queueMicrotask(() => {
          if (chat.listeners.has(listener)) listener.onOpen?.()
        })
      }
      return () => {
        // Leaving twice does nothing the second time, as `delete` then gives false.
        if (chat.listeners.delete(listener)) afterLeaving()
      }
    },

    followRuns(listener) {
      // Joins before connecting, so that the new request includes this listener's runs.
      const leave = runs.join(listener)
      // A listener that joins after the first frame needs an acknowledgement and a replay of its own.
      if (!socket || stage !== 'connecting') connect()
      return {
        isOpen: () => (socket ?? runs.legacy())?.isOpen() ?? false,
        getCursors: runs.getCursors,
        close() {
          if (leave()) afterLeaving()
        },
      }
    },
  }
}
