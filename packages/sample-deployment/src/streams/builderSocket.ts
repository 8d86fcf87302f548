/*
 * Streams one builder chat to a client: a snapshot, the events after the client's position, an end
 * mark, and then live events. It does not wait between the replay and the listening, so no event
 * is lost there.
 */
import { z } from 'zod'
import type { BuilderStore } from '../data/builder.ts'
import type { SocketHandler } from '../sockets/socketServer.ts'
import { type Subscribers, subscriptionSocket } from './subscriptionSocket.ts'

const subscribeFrame = z.strictObject({
  type: z.literal('subscribe'),
  access_token: z.string(),
  chat_id: z.string(),
  after_seq: z.int().nonnegative(),
})

/** The socket of one builder chat: its record, the events after a number, then those to come. */
export const builderSocket = (builder: BuilderStore, subscribers: Subscribers): SocketHandler =>
  subscriptionSocket(subscribeFrame, subscribers, (connection, { chat_id, after_seq }, user) => {
    // The only call here that takes the user, so it comes before any event is read.
    connection.send({ type: 'builder_snapshot', chat: builder.chat(chat_id, user) })
    const events = builder.events(chat_id)
    for (const event of events.slice(after_seq)) connection.send({ type: 'builder_event', event })
    connection.send({ type: 'builder_stream_end', chat_id, last_seq: events.length })
    return builder.onEvent((chat, event) => {
      if (chat.chat_id !== chat_id) return
      // While `untold` is above zero, each new event of this chat lowers it by one and is not
      // sent. Other chats are sorted out first, so their events do not use up the count.
      if (builder.untold > 0) builder.untold -= 1
      else connection.send({ type: 'builder_event', event })
    })
  })
