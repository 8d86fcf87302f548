import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { testSession, type TestSession } from '@shared/testing/testSession'
import { vi } from 'vitest'
import type { ChatConversation } from '../../loomwell/chatConversation'
import type { ServerConnection, SocketServer } from '../../sockets/testing/socketServer'
import type { ChatConnectionStatus, ChatStreamCallbacks } from '../callbacks'
import { createChatStreams, type ChatStreams } from '../chatStreams'
import type { ChatDesktop } from '../desktop'
import type { ChatStreamReads } from '../reads'

type Frame = Record<string, unknown>

/** A stored conversation whose turn T runs, or has ended with answer A. */
export const storedConversation = (running: boolean, more: Frame = {}): ChatConversation => ({
  id: 'C',
  title: 'Plans',
  updated_at: '2026-01-05T09:00:00Z',
  active_turn: running ? { turn_id: 'T', status: 'running', resume_from_seq: 7 } : null,
  messages: running ? [] : [{ id: 'A', role: 'assistant', content: 'Done.' }],
  ...more,
})

/** Numbers the events of turn T as a deployment does. */
export function eventsOfTurn(firstConversationSeq = 1) {
  let conversationSeq = firstConversationSeq - 1
  let turnSeq = 0
  return (event_type: string, payload: Frame = {}, envelope: Frame = {}): Frame => {
    conversationSeq += 1
    turnSeq += 1
    return {
      type: 'chat.event',
      event_type,
      delivery: 'live',
      event_id: `event-${conversationSeq}`,
      conversation_id: 'C',
      turn_id: 'T',
      conversation_seq: conversationSeq,
      turn_seq: turnSeq,
      payload,
      ...envelope,
    }
  }
}

export interface FollowedTurn {
  clock: TestClock
  session: TestSession
  reads: { [Name in keyof ChatStreamReads]: ReturnType<typeof vi.fn<ChatStreamReads[Name]>> }
  streams: ChatStreams
  /** Every callback with its first argument, in order. */
  told: unknown[][]
  callbacks: ChatStreamCallbacks
  /** Accepts a connection, answers its first two frames, and returns the second. */
  admit(capabilities?: Frame): Promise<{ connection: ServerConnection; command: Frame }>
  /** Waits until the client waits so long for something, then lets the time pass. */
  pass(ms: number): Promise<void>
  /** Waits until the client means to reconnect, lets the time pass, and tells the seconds. */
  reconnect(): Promise<number>
}

/** The chat streams of one session against a real socket server that the test scripts. */
export function followTurn(server: SocketServer, desktop?: ChatDesktop): FollowedTurn {
  const clock = createTestClock()
  const session = testSession(server.apiBase)
  const reads = {
    conversation: vi.fn<ChatStreamReads['conversation']>(() =>
      Promise.resolve(storedConversation(true)),
    ),
    turnWork: vi.fn<ChatStreamReads['turnWork']>(),
  }
  const told: unknown[][] = []
  const names = ['onAck', 'onDelta', 'onAttemptReset', 'onError', 'onTerminal'] as const
  const callbacks: ChatStreamCallbacks = {
    ...Object.fromEntries(
      names.map((name) => [name, (...args: unknown[]) => told.push([name, args[0]])]),
    ),
    onConnectionStatus: (status) => told.push(['onConnectionStatus', status]),
  }
  return {
    clock,
    session,
    reads,
    told,
    callbacks,
    streams: createChatStreams({ session, clock, openSocket: server.openSocket, reads, desktop }),
    async admit(capabilities = { hollin_owned_chat_recovery: 1 }) {
      const connection = await server.accept()
      const authenticate = await connection.next()
      const command = await connection.next()
      const { request_id } = command
      connection.send(
        { type: 'ack', request_id: authenticate.request_id, capabilities },
        { type: 'ack', request_id, conversation_id: 'C', turn_id: 'T' },
      )
      return { connection, command }
    },
    async pass(ms) {
      await vi.waitUntil(() => clock.pending().includes(ms))
      await clock.advance(ms)
    },
    async reconnect() {
      const seconds = await vi.waitUntil(() => {
        const status = told.at(-1)?.[1] as ChatConnectionStatus | null
        return status?.state === 'reconnecting' && status.retryInSeconds
      })
      await clock.advance(seconds * 1000)
      return seconds
    },
  }
}
