import { z } from 'zod'
import type { BuilderStore } from '../data/builder.ts'
import type { Person } from '../data/people.ts'
import { ApiError } from '../http/errors.ts'
import type { Sessions } from '../sessions.ts'
import type { Connection, SocketHandler } from '../sockets/socketServer.ts'

const subscribeFrame = z.strictObject({
  type: z.literal('subscribe'),
  access_token: z.string(),
  chat_id: z.string(),
  after_seq: z.int().nonnegative(),
})

/** The socket of one builder chat: its record, the events after a number, then those to come. */
export function builderSocket(
  builder: BuilderStore,
  { sessions, person }: { sessions: Sessions; person(id: string): Person },
): SocketHandler {
  return (connection) => {
    let stop: (() => void) | null = null
    connection.onClose(() => stop?.())
    connection.onFrame((received) => {
      const { success, data, error } = subscribeFrame.safeParse(received)
      if (stop || !success) {
        const complaint = error ? z.prettifyError(error) : 'This socket has subscribed already'
        return refuse(connection, 'invalid_frame', complaint)
      }
      const { state, userId } = sessions.inspect(data.access_token)
      if (userId) connection.identify(person(userId))
      if (state !== 'valid' || !userId) {
        return refuse(connection, 'unauthorized', `The access token is ${state}`)
      }
      stop = follow(connection, data, person(userId))
    })
  }

  function follow(
    connection: Connection,
    { chat_id, after_seq }: z.output<typeof subscribeFrame>,
    user: Person,
  ): (() => void) | null {
    try {
      const chat = builder.chat(chat_id, user)
      connection.send({ type: 'builder_snapshot', chat })
    } catch (error) {
      if (!(error instanceof ApiError)) throw error
      refuse(connection, 'not_found', error.message)
      return null
    }
    const events = builder.events(chat_id)
    for (const event of events.slice(after_seq)) connection.send({ type: 'builder_event', event })
    connection.send({ type: 'builder_stream_end', chat_id, last_seq: events.length })
    return builder.onEvent((chat, event) => {
      if (chat.chat_id !== chat_id) return
      if (builder.untold > 0) builder.untold -= 1
      else connection.send({ type: 'builder_event', event })
    })
  }
}

export const refuse = (connection: Connection, code: string, message: string) =>
  connection.refuse(code, { type: 'error', code, message })
