import { uniqueId } from '@shared/ids/uniqueId'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import type { Session } from '@shared/session'
import { openReconnectingLoomwellSocket, type ReconnectingSocketHandle } from './reconnectingSocket'
import type { SocketPlatform } from './socket'
import { eventsBackoffMs } from './waits'

const FAILURE = 'Realtime event socket failed.'

/** Which channels a listener wants, and after which events. */
interface EventsSubscription extends JsonRecord {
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

/** Listens on the deployment's `/events` socket. */
export function openEventsSocket(
  config: EventsSocketConfig,
  platform: SocketPlatform,
): ReconnectingSocketHandle {
  const onFrame: Record<string, (frame: JsonRecord, socket: ReconnectingSocketHandle) => void> = {
    ack(frame, socket) {
      socket.resetBackoff()
      config.onAck?.(frame)
    },
    heartbeat: (frame) => config.onHeartbeat?.(frame),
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
      onMessage(message, socket) {
        if (!isRecord(message)) return
        const handle = ownFrames.get(String(message.type)) ?? config.onEvent
        handle(message, socket)
      },
      onInvalidMessage: (data) => config.onInvalidMessage?.(data),
      onError: () => config.onError?.(FAILURE),
    },
    platform,
  )
}
