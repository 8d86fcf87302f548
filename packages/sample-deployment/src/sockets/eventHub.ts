/** A frame of an event channel, as it goes over the wire. */
interface ChannelFrame {
  channel: string
  type: string
  cursor: number
  payload: Record<string, unknown>
}

interface Audience {
  /** Ids of the people it is for; without it, everyone who subscribes. */
  to?: readonly string[]
  /** Only for sockets that follow this conversation. */
  conversationId?: string
}

interface StoredEvent extends Audience {
  frame: ChannelFrame
}

export interface Subscriber {
  userId: string
  conversationId: string | null
  deliver(frame: ChannelFrame): void
}

/** The channels' logs: what happened, in order, and who hears of it. */
export interface EventHub {
  publish(
    channel: string,
    type: string,
    payload: Record<string, unknown>,
    audience?: Audience,
  ): ChannelFrame
  /** The cursor of the newest event. */
  head(channel: string): number
  /** What a subscriber missed after a cursor, or null when the log no longer reaches back that far. */
  since(channel: string, cursor: number, subscriber: Subscriber): ChannelFrame[] | null
  follow(channels: readonly string[], subscriber: Subscriber): () => void
  /** Forgets old events, so that whoever comes back with an old cursor must resynchronise. */
  forget(channel: string): void
}

export function createEventHub(): EventHub {
  const logs = new Map<string, { events: StoredEvent[]; head: number; forgotten: number }>()
  const followers = new Set<{ channels: readonly string[]; subscriber: Subscriber }>()

  function logOf(channel: string) {
    const log = logs.get(channel) ?? { events: [], head: 0, forgotten: 0 }
    logs.set(channel, log)
    return log
  }
  const concerns = ({ to, conversationId }: Audience, subscriber: Subscriber) =>
    (!to || to.includes(subscriber.userId)) &&
    (!conversationId || conversationId === subscriber.conversationId)

  return {
    publish(channel, type, payload, audience = {}) {
      const log = logOf(channel)
      log.head += 1
      const frame = { channel, type, cursor: log.head, payload }
      const event = { ...audience, frame }
      log.events.push(event)
      for (const { channels, subscriber } of followers) {
        if (channels.includes(channel) && concerns(event, subscriber)) subscriber.deliver(frame)
      }
      return frame
    },
    head: (channel) => logOf(channel).head,
    since(channel, cursor, subscriber) {
      const log = logOf(channel)
      if (cursor > log.head || (cursor > 0 && cursor < log.forgotten)) return null
      return log.events
        .filter((event) => event.frame.cursor > cursor && concerns(event, subscriber))
        .map((event) => event.frame)
    },
    follow(channels, subscriber) {
      const follower = { channels, subscriber }
      followers.add(follower)
      return () => void followers.delete(follower)
    },
    forget(channel) {
      const log = logOf(channel)
      log.events = []
      log.forgotten = log.head
    },
  }
}
