/*
 * Turns a frame schema and a follow function into a handler for sockets that take one
 * subscription. A frame is checked against the schema, then its token, and then follow takes over
 * and returns what ends the subscription. Problems on the way refuse the connection with a code.
 */
import { z } from 'zod'
import type { Person } from '../data/people.ts'
import { ApiError } from '../http/errors.ts'
import type { Sessions } from '../sessions.ts'
import type { Connection, SocketHandler } from '../sockets/socketServer.ts'

export interface Subscribers {
  sessions: Sessions
  person(id: string): Person
}

/** Tells what somebody has subscribed to. Returns what ends it; null where there is nothing more to tell. */
type Follow<Frame> = (connection: Connection, frame: Frame, user: Person) => (() => void) | null

/** A socket that takes one subscription, from somebody who is signed in. */
export function subscriptionSocket<Frame extends { access_token: string }>(
  subscribeFrame: z.ZodType<Frame>,
  { sessions, person }: Subscribers,
  follow: Follow<Frame>,
): SocketHandler {
  return (connection) => {
    let stop: (() => void) | null = null
    // Reads the variable at the time of closing, so it also ends a subscription that began long
    // after this line ran.
    connection.onClose(() => stop?.())
    connection.onFrame((received) => {
      const { success, data, error } = subscribeFrame.safeParse(received)
      // If follow returned null, stop is still null and a further frame may subscribe again.
      if (stop || !success) {
        const complaint = error ? z.prettifyError(error) : 'This socket has subscribed already'
        return refuse(connection, 'invalid_frame', complaint)
      }
      const { state, userId } = sessions.inspect(data.access_token)
      // Comes before the check of the state, so a connection whose token names a user but is no
      // longer valid is still tied to that person.
      if (userId) connection.identify(person(userId))
      if (state !== 'valid' || !userId) {
        return refuse(connection, 'unauthorized', `The access token is ${state}`)
      }
      try {
        stop = follow(connection, data, person(userId))
      } catch (failure) {
        // An ApiError from follow, such as for something not found, becomes a refusal; other
        // errors are passed on.
        if (!(failure instanceof ApiError)) throw failure
        refuse(connection, 'not_found', failure.message)
      }
    })
  }
}

const refuse = (connection: Connection, code: string, message: string) =>
  connection.refuse(code, { type: 'error', code, message })
