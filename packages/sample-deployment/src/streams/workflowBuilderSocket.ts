/*
 * Streams the Builder's events for one workflow over a subscription socket: a snapshot, then the
 * events missed, then new ones. No await stands between the replay and the listener, so no event
 * can slip through in between.
 */
import { z } from 'zod'
import type { WorkflowBuilderStore } from '../data/workflowBuilder.ts'
import type { WorkflowStore } from '../data/workflows.ts'
import type { SocketHandler } from '../sockets/socketServer.ts'
import { type Subscribers, subscriptionSocket } from './subscriptionSocket.ts'

const subscribeFrame = z.strictObject({
  type: z.literal('subscribe'),
  workflow_id: z.string(),
  after_seq: z.int().nonnegative(),
  access_token: z.string(),
  protocol: z.literal(3).optional(),
})

interface Sources extends Subscribers {
  builder: WorkflowBuilderStore
  workflows: WorkflowStore
}

/** Tells what the Builder of one workflow does: the events after a number, then those to come. */
export const workflowBuilderSocket = (sources: Sources): SocketHandler =>
  subscriptionSocket(subscribeFrame, sources, (connection, { after_seq, workflow_id }, user) => {
    const { builder, workflows } = sources
    const workflow = workflows.open(workflow_id, user)
    const { events } = builder.of(workflow)
    // With 5 events and after_seq 7 the client is ahead of the record, so it is told 5 as the last
    // number and nothing is followed.
    if (after_seq > events.length) {
      const last_confirmed_seq = events.length
      connection.send({ type: 'sync_required', workflow_id, last_confirmed_seq })
      return null
    }
    connection.send({ type: 'workflow_builder_snapshot', chat: builder.record(workflow) })
    const tell = (event: object) => connection.send({ type: 'workflow_builder_event', event })
    // The number is a count of events already seen: after 2 of 5, the third to the fifth are sent.
    events.slice(after_seq).forEach(tell)
    return builder.onEvent((changed, event) => {
      if (changed !== workflow) return
      // Both counters belong to the builder, not to the connection, so open sockets use them up
      // together. A swallowed event returns here and is not repeated either.
      if (builder.untold > 0) {
        builder.untold -= 1
        return
      }
      tell(event)
      if (builder.repeated === 0) return
      builder.repeated -= 1
      tell(event)
    })
  })
