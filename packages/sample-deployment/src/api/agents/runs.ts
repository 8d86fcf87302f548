/*
 * Gives people their background runs, as a filtered list in pages, per conversation or singly, and
 * replays a run's event log. The handlers only read: they take runs through the asking user and
 * leave paging of the list to pageOf. Event replay does its own paging by sequence number, with a
 * high-water mark that keeps the end fixed from page to page.
 */
import { z } from 'zod'
import { RUN_STATUSES, type Run } from '../../data/runs.ts'
import { conflict } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { cursor, pageOf } from '../../http/paging.ts'
import { positiveNumber, wholeNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'

const PAGE = 50

/** Background runs over REST; their live events go through the sockets. */
export function runRoutes({ signedIn }: Routes, { data }: World) {
  const { chats, runs } = data

  const listQuery = z.strictObject({
    status: z.enum(RUN_STATUSES).optional(),
    conversation_id: z.string().optional(),
    cursor: cursor.optional(),
  })
  signedIn.get('/agent-runs', { query: listQuery }, ({ query, user }) => {
    // A filter that was not sent lets everything pass: without a conversation_id in the query,
    // each run's own id is compared with itself.
    const matching = runs
      .of(user)
      .filter(({ status }) => !query.status || status === query.status)
      .filter(
        ({ conversation_id }) => (query.conversation_id ?? conversation_id) === conversation_id,
      )
      // Those of one turn begin at the same moment.
      .toReversed()
    const newest = { by: ({ created_at }: Run) => created_at, newestFirst: true }
    return pageOf(matching, newest, { limit: PAGE, cursor: query.cursor })
  })
  signedIn.get('/chat-conversations/:conversationId/agent-runs', {}, ({ param, user }) => {
    const { id } = chats.conversation(param('conversationId'), user)
    return runs.of(user).filter(({ conversation_id }) => conversation_id === id)
  })
  signedIn.get('/agent-runs/:runId', {}, ({ param, user }) => runs.run(param('runId'), user))

  const eventQuery = z.strictObject({
    after_seq: wholeNumber,
    limit: positiveNumber.refine((limit) => limit <= 1000, 'At most 1000 events at once'),
    high_water: wholeNumber.optional(),
  })
  signedIn.get('/agent-runs/:runId/events', { query: eventQuery }, ({ param, query, user }) => {
    const run = runs.run(param('runId'), user)
    const { after_seq, high_water = run.event_seq } = query
    // For a run at event 40, after_seq 45 is refused, as is a high_water of 50, since both point
    // past the log. An after_seq of 40 is fine and gives an empty page.
    if (after_seq > high_water || high_water > run.event_seq) {
      throw conflict('This part of the log cannot be replayed', { code: 'replay_resync_required' })
    }
    // Event n must sit at index n - 1 for this slice to be right. With after_seq 10, limit 20 and
    // high_water 40 it yields events 11 to 30, so next_after_seq is 30 and has_more is true.
    const items = runs
      .events(run.id)
      .slice(after_seq, Math.min(high_water, after_seq + query.limit))
    // An empty page keeps the caller's position. That happens when after_seq equals high_water, so
    // has_more is then false and the client stops.
    const next_after_seq = items.at(-1)?.event_seq ?? after_seq
    const has_more = next_after_seq < high_water
    return { run_id: run.id, after_seq, high_water, items, next_after_seq, has_more }
  })
}
