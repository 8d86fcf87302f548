/*
 * Keeps a socket subscribed to one builder chat and hands its frames to a listener. Messages are
 * first checked and brought into one of four frame forms; what fits none is dropped. A cursor
 * follows the event numbers without gaps, and a new connection subscribes from there. The cursor
 * and the set of numbers ahead of it are shared by the callbacks of the socket and by getCursor.
 */
import { exactly, oneOf, text, wholeNumber, type Checked } from '@shared/json/checks'
import {
  openReconnectingLoomwellSocket,
  type ReconnectingSocketHandle,
} from '../../sockets/reconnectingSocket'
import { eventsBackoffMs } from '../../sockets/waits'
import type { StreamContext } from '../streamContext'
import { isBuilderChat } from './chats'
import { isNumberedEvent, readBuilderEvent, type BuilderV2Event } from './events'

const isSnapshot = exactly({ type: oneOf(['builder_snapshot']), chat: isBuilderChat })
/**
 * Asks no more of the event than its chat and number, so that an event this program cannot read
 * still passes and moves the cursor. Both wire names become "builder_event".
 */
const isEvent = exactly({ type: oneOf(['builder_event', 'event']), event: isNumberedEvent })
const isStreamEnd = exactly({
  type: oneOf(['builder_stream_end']),
  chat_id: text,
  last_seq: wholeNumber(),
})
const isFailure = exactly({ type: oneOf(['error']), code: text, message: text })

export type BuilderStreamFrame =
  | { type: 'builder_event'; event: BuilderV2Event }
  | Checked<typeof isSnapshot>
  | Checked<typeof isStreamEnd>
  | Checked<typeof isFailure>

function parseBuilderStreamFrame(value: unknown): BuilderStreamFrame | null {
  if (isEvent(value)) return { type: 'builder_event', event: readBuilderEvent(value.event) }
  return isSnapshot(value) || isStreamEnd(value) || isFailure(value) ? value : null
}

export interface BuilderStreamOptions {
  chatId: string
  /** The last event already known. */
  afterSeq?: number
  onFrame(frame: BuilderStreamFrame): void
  onError?(error: Error): void
}

export interface BuilderStreamHandle extends ReconnectingSocketHandle {
  /** The last event before which none is missing. */
  getCursor(): number
}

/** Hands on the events of a builder chat as they come. The cursor waits at a gap; whoever listens fills it. */
export function openBuilderChatStream(
  { chatId, afterSeq = 0, onFrame, onError }: BuilderStreamOptions,
  { session, ...platform }: StreamContext,
): BuilderStreamHandle {
  let cursor = Math.max(0, afterSeq)
  // Numbers that were handed on but lie beyond the cursor, waiting for the gap before them to
  // close.
  const ahead = new Set<number>()
  const socket = openReconnectingLoomwellSocket(
    {
      session,
      path: '/v2/agent-builder/chats/stream',
      // Reads the cursor when the frame is made, so a reconnection does not begin at the original
      // afterSeq.
      authFrame: (access_token) => ({
        type: 'subscribe',
        access_token,
        chat_id: chatId,
        after_seq: cursor,
      }),
      backoffMs: eventsBackoffMs,
      onMessage(message) {
        const frame = parseBuilderStreamFrame(message)
        if (!frame) return
        // Nothing for a person to read: the next connection brings a newer token.
        if (frame.type === 'error' && frame.code === 'unauthorized') return socket.replaceToken()
        // An error frame does not prove a working stream, so it leaves the growing waits as they
        // are.
        if (frame.type !== 'error') socket.resetBackoff()
        if (frame.type === 'builder_event' && frame.event.seq > cursor) ahead.add(frame.event.seq)
        onFrame(frame)
        // With the cursor at 2 and 4 waiting, event 3 moves it to 3 and then to 4. This runs after
        // onFrame, so a listener that throws does not have its event counted at that point. Events
        // the listener fetches elsewhere do not move the cursor.
        while (ahead.delete(cursor + 1)) cursor += 1
      },
      onError: () => onError?.(new Error('Builder WebSocket failed.')),
    },
    platform,
  )
  return { ...socket, getCursor: () => cursor }
}
