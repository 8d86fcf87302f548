/*
 * Turns a connection into one subscription to event channels. The first frame is checked step by
 * step, and a failed check ends the socket with an error frame. An accepted one is acknowledged,
 * then gets what it missed from the hub's logs, then live events and heartbeats until it closes.
 * Channels outside the hub come from sources, which add to the acknowledgement and start after the
 * replay.
 */
import { z } from 'zod'
import { SECOND } from '../clock.ts'
import type { World } from '../world.ts'
import type { Subscriber } from './eventHub.ts'
import type { Connection, SocketHandler } from './socketServer.ts'

const HEARTBEAT = 25 * SECOND
const FIRST_FRAME_LIMIT = 10 * SECOND
const LOGGED_CHANNELS = ['knowledge', 'notifications', 'deployment', 'access', 'chat']

const subscribeFrame = z.strictObject({
  type: z.literal('subscribe'),
  request_id: z.string().min(1),
  access_token: z.string(),
  channels: z.array(z.string()).min(1),
  cursors: z.record(z.string(), z.int().nonnegative()),
  workflow_protocol: z.literal(3).optional(),
  conversation_id: z.string().optional(),
  agent_runs: z.unknown().optional(),
})
type SubscribeFrame = z.output<typeof subscribeFrame>

/** A channel that keeps its own log and answers the subscription itself. */
export interface ChannelSource {
  /**
   * Runs before the acknowledgement is sent, since its result supplies members of that frame.
   */
  open(
    frame: SubscribeFrame,
    subscriber: Subscriber,
    connection: Connection,
  ): {
    /** Members that the acknowledgement carries for it. */
    ack: Record<string, unknown>
    /** Called once the acknowledgement is on its way. */
    begin(): void
    end(): void
  }
}

/** The event socket: one subscription a connection, then whatever happens on its channels. */
export function eventSocket(
  world: World,
  sources: ReadonlyMap<string, ChannelSource>,
): SocketHandler {
  const { clock, data, events, sessions } = world

  const cursorsOf = (channels: readonly string[]) =>
    Object.fromEntries(channels.map((channel) => [channel, events.head(channel)]))

  const refuse = (connection: Connection, code: string, message: string) =>
    connection.refuse(code, { type: 'error', code, message })

  function subscribe(connection: Connection, received: unknown): (() => void) | null {
    const { success, data: frame, error } = subscribeFrame.safeParse(received)
    if (!success) {
      refuse(connection, 'invalid_frame', z.prettifyError(error))
      return null
    }
    const { state, userId } = sessions.inspect(frame.access_token)
    // Comes before the refusal so that expired and revoked tokens, which still yield a user id,
    // are logged under their owner.
    if (userId) connection.identify(data.person(userId))
    if (state !== 'valid' || !userId) {
      refuse(connection, 'unauthorized', `The access token is ${state}`)
      return null
    }
    const unknown = frame.channels.filter(
      (channel) => !LOGGED_CHANNELS.includes(channel) && !sources.has(channel),
    )
    if (unknown.length > 0) {
      refuse(connection, 'invalid_channels', `Unknown channels: ${unknown.join(', ')}`)
      return null
    }
    // Without a conversation_id nothing matches, so 'chat' needs one that belongs to the token's
    // user.
    const isOwn = data.chats.conversations.some(
      ({ id, user_id }) => id === frame.conversation_id && user_id === userId,
    )
    if (frame.channels.includes('chat') && !isOwn) {
      refuse(connection, 'not_found', 'No such conversation')
      return null
    }
    return follow(connection, frame, {
      userId,
      conversationId: frame.conversation_id ?? null,
      deliver: (event) => connection.send(event),
    })
  }

  function follow(connection: Connection, frame: SubscribeFrame, subscriber: Subscriber) {
    const logged = frame.channels.filter((channel) => LOGGED_CHANNELS.includes(channel))
    const own = frame.channels.flatMap((channel) => {
      const source = sources.get(channel)
      return source ? [source.open(frame, subscriber, connection)] : []
    })
    // The cursors are the heads before the replay: a client at 5 with the head at 7 reads 7 here,
    // then receives 6 and 7. Members from sources are spread last and replace those of the same
    // name.
    connection.send({
      type: 'ack',
      request_id: frame.request_id,
      cursors: cursorsOf(logged),
      ...Object.assign({}, ...own.map(({ ack }) => ack)),
    })
    for (const channel of logged) {
      // Whoever names no cursor wants only what happens from now on.
      const cursor = frame.cursors[channel] ?? events.head(channel)
      // Null means the cursor is ahead of the log or behind what was forgotten; an empty list
      // means nothing was missed.
      const missed = events.since(channel, cursor, subscriber)
      if (missed) missed.forEach(subscriber.deliver)
      else connection.send({ type: 'sync_required', channel })
    }
    own.forEach((source) => source.begin())
    // Following starts after the replay, so older frames go out ahead of new ones.
    const leave = events.follow(logged, subscriber)
    let stopHeartbeat = clock.after(HEARTBEAT, beat)
    function beat() {
      connection.send({ type: 'heartbeat', cursors: cursorsOf(logged) })
      // Each beat books the next and replaces the cancel function, so that leaving stops the
      // pending one.
      stopHeartbeat = clock.after(HEARTBEAT, beat)
    }
    return () => {
      stopHeartbeat()
      leave()
      own.forEach((source) => source.end())
    }
  }

  return (connection) => {
    let leave: (() => void) | null = null
    // Any first frame cancels this limit, even one that is then refused.
    const stopWaiting = clock.after(FIRST_FRAME_LIMIT, () =>
      refuse(connection, 'invalid_frame', 'The first frame must subscribe'),
    )
    connection.onFrame((frame) => {
      // Set only by an accepted subscription; a second frame then ends the socket, and closing it
      // cleans up.
      if (leave) return refuse(connection, 'invalid_frame', 'This socket has subscribed already')
      stopWaiting()
      leave = subscribe(connection, frame)
    })
    connection.onClose(() => {
      stopWaiting()
      leave?.()
    })
  }
}
