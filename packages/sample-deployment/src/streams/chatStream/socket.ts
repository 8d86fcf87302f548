/*
 * Serves one chat connection: the first frame has to authenticate within ten seconds, and later
 * ones are commands, which are admitted, acknowledged and, where the admission says so, followed
 * by the conversation's log. The user, the closed flag and the current subscription belong to the
 * connection, while admissions and mishaps are shared by all connections of the world.
 */
import { SECOND } from '../../clock.ts'
import { ApiError } from '../../http/errors.ts'
import type { Person } from '../../data/people.ts'
import type { SocketHandler } from '../../sockets/socketServer.ts'
import type { World } from '../../world.ts'
import { createAdmissions, type Command } from './admission.ts'
import { parseClientFrame, type ClientFrame } from './frames.ts'
import { createMishaps } from './mishaps.ts'

const FIRST_FRAME_LIMIT = 10 * SECOND
const CAPABILITIES = { hollin_owned_chat_recovery: 1, calendar_conversations: 1 }

/** The socket over which people talk with the agent, one turn at a time. */
export function chatStreamSocket(world: World): SocketHandler {
  const { clock, data, sessions, turns } = world
  const mishaps = createMishaps()
  const admit = createAdmissions(world, mishaps)

  return (connection) => {
    let user: Person | null = null
    let closed = false
    let leave = () => {}

    const refuse = (code: string, message: string, request_id?: string) =>
      connection.refuse(code, { type: 'error', request_id, code, message })

    function authenticate({ access_token, request_id }: ClientFrame<'authenticate'>) {
      const { state, userId } = sessions.inspect(access_token)
      // Done before the state is checked, so a connection whose token names a user but is no
      // longer valid is still identified.
      if (userId) connection.identify(data.person(userId))
      if (state !== 'valid' || !userId) {
        return refuse('unauthorized', `The access token is ${state}`, request_id)
      }
      stopWaiting()
      user = data.person(userId)
      connection.send({ type: 'ack', request_id, capabilities: CAPABILITIES })
    }

    async function obey(frame: Command, sender: Person) {
      const { request_id } = frame
      try {
        const admitted = await admit(frame, sender)
        // The connection may close during the `await`. Its close handler has then already run, and
        // a subscription made now would never be ended.
        if (closed || !admitted) return
        const { admission, after } = admitted
        connection.send({ type: 'ack', request_id, ...admission })
        // Null means that the command is only acknowledged, and the present subscription stays.
        if (after === null) return
        // Ends the previous subscription first: two on the same conversation would deliver each
        // event twice.
        leave()
        const deliver = mishaps.sender(connection, turns.turn(admission.turn_id) ?? null)
        // The replay is delivered within this call, so the acknowledgement has to be sent before
        // it to arrive first.
        leave = turns.log(admission.conversation_id).follow(after, deliver)
      } catch (error) {
        if (!(error instanceof ApiError)) throw error
        const { code = 'refused' } = error.body()
        // A refused command is answered under its request id without `refuse`, so the person can
        // go on over the same connection.
        connection.send({ type: 'error', request_id, code, message: error.message })
      }
    }

    const stopWaiting = clock.after(FIRST_FRAME_LIMIT, () =>
      refuse('invalid_frame', 'The first frame must authenticate'),
    )
    connection.onClose(() => {
      closed = true
      stopWaiting()
      leave()
    })
    connection.onFrame((received) => {
      const parsed = parseClientFrame(received)
      if ('complaint' in parsed) return refuse('invalid_frame', parsed.complaint, parsed.requestId)
      const { frame } = parsed
      if (frame.type === 'authenticate') return authenticate(frame)
      // Not awaited, so a further frame can be taken up while an earlier command is still being
      // admitted.
      if (user) return void obey(frame, user)
      refuse('unauthorized', 'The first frame must authenticate', frame.request_id)
    })
  }
}
