/*
 * Keeps one room per conversation, so that chat listeners and agent run streams of the same
 * conversation share it. A room is made on first use and stays in the map until it calls the
 * callback it was given, after which the next use makes a new one. Streams of mode `global` belong
 * to no conversation and open a legacy stream of their own.
 */
import { openLegacyAgentRunStream } from '../agentRuns/legacyStream'
import type { AgentRunStreamHandle, AgentRunStreamOptions } from '../agentRuns/stream'
import type { StreamContext } from '../streamContext'
import { createConversationRoom, type ConversationRoom } from './conversationRoom'
import type { ChatEventListener } from './roomChat'

/** The live events of a session's conversations and agent runs. */
export interface ConversationEvents {
  /** What happens to a conversation beside its turns. Returns a function that ends the subscription. */
  subscribeToConversationChatEvents(conversationId: string, listener: ChatEventListener): () => void
  openAgentRunStream(options: AgentRunStreamOptions): AgentRunStreamHandle
}

/** What a run tells whenever it has done something. */
const WORK: readonly string[] = ['activity', 'status']

export function createConversationEvents(context: StreamContext): ConversationEvents {
  const rooms = new Map<string, ConversationRoom>()

  function roomOf(conversationId: string): ConversationRoom {
    const existing = rooms.get(conversationId)
    if (existing) return existing
    const room = createConversationRoom(conversationId, context, () => rooms.delete(conversationId))
    rooms.set(conversationId, room)
    return room
  }

  return {
    subscribeToConversationChatEvents: (conversationId, listener) =>
      roomOf(conversationId).hearChat(listener),
    openAgentRunStream(given) {
      const options: AgentRunStreamOptions = {
        ...given,
        onFrame(frame) {
          // Runs before the frame is handed on, and for global streams too, since both ways below
          // get these wrapped options.
          if (frame.type === 'agent_run_event' && WORK.includes(frame.event.kind))
            context.onChange?.()
          given.onFrame(frame)
        },
      }
      const { mode, conversationId } = options
      if (mode === 'global') return openLegacyAgentRunStream(options, context)
      // Thrown before `roomOf`, so a missing or blank ID leaves no room behind.
      if (!conversationId?.trim()) throw new Error('Chat subscriptions require a conversation ID.')
      return roomOf(conversationId).followRuns(options)
    },
  }
}
