import { z } from 'zod'
import type { Person } from '../data/people.ts'
import type { WorkflowBuilderStore } from '../data/workflowBuilder.ts'
import type { WorkflowStore } from '../data/workflows.ts'
import { ApiError } from '../http/errors.ts'
import type { Sessions } from '../sessions.ts'
import type { Connection, SocketHandler } from '../sockets/socketServer.ts'
import { refuse } from './builderSocket.ts'

const subscribeFrame = z.strictObject({
  type: z.literal('subscribe'),
  workflow_id: z.string(),
  after_seq: z.int().nonnegative(),
  access_token: z.string(),
  protocol: z.literal(3).optional(),
})

interface Sources {
  builder: WorkflowBuilderStore
  workflows: WorkflowStore
  sessions: Sessions
  person(id: string): Person
}

/** Tells what the Builder of one workflow does: the events after a number, then those to come. */
export function workflowBuilderSocket(sources: Sources): SocketHandler {
  const { builder, person, sessions, workflows } = sources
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
    { after_seq, workflow_id }: z.output<typeof subscribeFrame>,
    user: Person,
  ): (() => void) | null {
    try {
      const workflow = workflows.open(workflow_id, user)
      const { events } = builder.of(workflow)
      if (after_seq > events.length) {
        const last_confirmed_seq = events.length
        connection.send({ type: 'sync_required', workflow_id, last_confirmed_seq })
        return null
      }
      connection.send({ type: 'workflow_builder_snapshot', chat: builder.record(workflow) })
      const tell = (event: object) => connection.send({ type: 'workflow_builder_event', event })
      events.slice(after_seq).forEach(tell)
      return builder.onEvent((changed, event) => {
        if (changed !== workflow) return
        if (builder.untold > 0) {
          builder.untold -= 1
          return
        }
        tell(event)
        if (builder.repeated === 0) return
        builder.repeated -= 1
        tell(event)
      })
    } catch (error) {
      if (!(error instanceof ApiError)) throw error
      refuse(connection, 'not_found', error.message)
      return null
    }
  }
}
