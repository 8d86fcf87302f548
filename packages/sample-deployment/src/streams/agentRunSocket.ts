/*
 * Offers the events of runs in two ways, as a channel of the shared event socket and as a socket
 * of its own. Both check the request with runRequest and hand it to followRuns, which sends frames
 * through the given function and returns the function that ends the subscription. The channel gets
 * its person from the subscriber, while the socket finds out from the access token in its first
 * frame.
 */
import { z } from 'zod'
import type { Sessions } from '../sessions.ts'
import type { Person } from '../data/people.ts'
import type { ChannelSource } from '../sockets/events.ts'
import type { SocketHandler } from '../sockets/socketServer.ts'
import {
  followRuns,
  runError,
  runRequest,
  type RunFrame,
  type RunSources,
} from './agentRunSubscription.ts'

interface Owners {
  sessions: Sessions
  person(id: string): Person
}

/** The `agent_runs` channel of the event socket. */
export function agentRunChannel(
  sources: RunSources,
  { person }: Owners,
  isServed: () => boolean,
): ChannelSource {
  return {
    open({ agent_runs }, subscriber, connection) {
      // While runs are not served, the channel opens without acknowledging agent_runs and never
      // sends anything.
      if (!isServed()) return { ack: {}, begin: () => {}, end: () => {} }
      const send = (frame: RunFrame) =>
        connection.send({
          channel: 'agent_runs',
          type: frame.type,
          cursor: cursorOf(frame),
          payload: frame,
        })
      // Replaced once following begins, so that end can be called before that or after a refused
      // request.
      let stop = () => {}
      return {
        ack: { agent_runs: true },
        begin() {
          const { success, data, error } = runRequest.safeParse(agent_runs)
          if (success) stop = followRuns(data, person(subscriber.userId), sources, send)
          else send(runError('invalid_request', z.prettifyError(error)))
        },
        end: () => stop(),
      }
    },
  }
}

/**
 * Status frames count by their own status_seq, other frames by the event_seq of the event in them.
 * A frame without either has the cursor null.
 */
function cursorOf(frame: RunFrame): unknown {
  if (frame.type === 'agent_run_conversation_status') return frame['status_seq']
  const event = frame['event']
  return typeof event === 'object' && event && 'event_seq' in event ? event.event_seq : null
}

/**
 * Loose, so that the other fields survive the parsing and can be checked as the request itself.
 */
const withToken = z.looseObject({ access_token: z.string() })

/** The socket that carries runs alone, `/agent-runs/stream`. */
export function agentRunSocket(sources: RunSources, { sessions, person }: Owners): SocketHandler {
  return (connection) => {
    // Null until a subscription holds, which is also how a second one is noticed.
    let stop: (() => void) | null = null
    const refuse = (code: string, message: string) =>
      connection.refuse(code, runError(code, message))
    // Looks up stop when the connection closes, so it can be registered before there is a
    // subscription.
    connection.onClose(() => stop?.())
    connection.onFrame((received) => {
      if (stop) return refuse('invalid_request', 'This socket has subscribed already')
      const { access_token, ...rest } = withToken.safeParse(received).data ?? {}
      const { state, userId } = sessions.inspect(access_token ?? '')
      // Comes before the check of the state, so that a connection is tied to its person even when
      // the token is refused but still names one.
      if (userId) connection.identify(person(userId))
      if (state !== 'valid' || !userId) return refuse('unauthorized', `The token is ${state}`)
      const { success, data, error } = runRequest.safeParse(rest)
      if (!success) return refuse('invalid_request', z.prettifyError(error))
      // Set only after token and request have passed.
      stop = followRuns(data, person(userId), sources, (frame) => connection.send(frame))
    })
  }
}
