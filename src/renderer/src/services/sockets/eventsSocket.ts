import { uniqueId } from '@shared/ids/uniqueId'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import type { Session } from '@shared/session'
import { openReconnectingLoomwellSocket, type ReconnectingSocketHandle } from './reconnectingSocket'
import type { SocketPlatform } from './socket'
import { eventsBackoffMs } from './waits'

const FAILURE = 'Realtime event socket failed.'

/** How long the deployment may take for its first word. No shorter silence says anything later, either. */
const SILENCE_LIMIT_MS = 30_000
/** A connection is given up when so many heartbeats stay away. */
const MISSED_BEATS = 3

/** Which channels a listener wants, and after which events. */
export interface EventsSubscription extends JsonRecord {
  channels: readonly string[]
  cursors: JsonRecord
}

export interface EventsSocketConfig {
  session: Session
  /** Asked before every connection, so that it resumes after the events that came before. */
  subscription(): EventsSubscription
  /** The deployment has accepted the subscription. */
  onAck?(frame: JsonRecord): void
  /** The deployment says now and then how far its channels are. */
  onHeartbeat?(frame: JsonRecord): void
  /** Events of this channel were lost for good; what they announced has to be read anew. */
  onSyncRequired?(channel: unknown): void
  /** A frame of one of the channels. */
  onEvent(frame: JsonRecord): void
  onInvalidMessage?(data: unknown): void
  /** The connection failed, or the deployment refuses something; the socket goes on either way. */
  onError?(message: string, code?: string): void
}

/**
 * Listens on the deployment's `/events` socket. How often that has a heartbeat is its own affair: once it has been
 * heard, silence tells that the connection is dead.
 */
export function openEventsSocket(
  config: EventsSocketConfig,
  platform: SocketPlatform,
): ReconnectingSocketHandle {
  const { clock } = platform
  let lastBeatAt: number | null = null
  let longestPauseMs = 0

  function noteBeat() {
    const now = clock.monotonic()
    if (lastBeatAt !== null) longestPauseMs = Math.max(longestPauseMs, now - lastBeatAt)
    lastBeatAt = now
  }

  const onFrame: Record<string, (frame: JsonRecord, socket: ReconnectingSocketHandle) => void> = {
    ack(frame, socket) {
      socket.resetBackoff()
      // The pause before a new connection is none between heartbeats.
      lastBeatAt = null
      config.onAck?.(frame)
    },
    heartbeat(frame) {
      noteBeat()
      config.onHeartbeat?.(frame)
    },
    sync_required: (frame) => config.onSyncRequired?.(frame.channel),
    error(frame, socket) {
      if (frame.code === 'unauthorized') socket.replaceToken()
      config.onError?.(textOf(frame.message) || FAILURE, textOf(frame.code))
    },
  }
  const ownFrames = new Map(Object.entries(onFrame))
  return openReconnectingLoomwellSocket(
    {
      session: config.session,
      path: '/events',
      authFrame: (access_token) => ({
        type: 'subscribe',
        request_id: uniqueId(),
        access_token,
        ...config.subscription(),
      }),
      backoffMs: eventsBackoffMs,
      onOpen: (socket) => socket.expectWithin(SILENCE_LIMIT_MS),
      onMessage(message, socket) {
        if (!isRecord(message)) return
        const handle = ownFrames.get(String(message.type)) ?? config.onEvent
        handle(message, socket)
        if (longestPauseMs === 0) return
        socket.expectWithin(Math.max(SILENCE_LIMIT_MS, MISSED_BEATS * longestPauseMs))
      },
      onInvalidMessage: (data) => config.onInvalidMessage?.(data),
      onError: () => config.onError?.(FAILURE),
    },
    platform,
  )
}
