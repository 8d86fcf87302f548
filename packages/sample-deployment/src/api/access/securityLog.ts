/*
 * Serves the security log to holders of one capability, as pages of JSON or as a CSV export. Both
 * routes accept the same query and narrow the log with wanted before they limit it, so a limit
 * counts matching events and not those looked through.
 */
import { z } from 'zod'
import type { SecurityEvent } from '../../data/access/desk.ts'
import { cursor, pageOf } from '../../http/paging.ts'
import type { Routes } from '../../http/routes.ts'
import { positiveNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'

const logQuery = z.strictObject({
  limit: positiveNumber.optional(),
  cursor: cursor.optional(),
  event_name: z.string().optional(),
  actor_id: z.string().optional(),
  target_id: z.string().optional(),
  outcome: z.enum(['attempt', 'authorized', 'denied', 'succeeded', 'failed']).optional(),
  since: z.iso.datetime().optional(),
  until: z.iso.datetime().optional(),
})

/**
 * A filter left out falls back to the event's own value, so its comparison holds. With only
 * outcome "denied" given, the name, actor and target all pass and the outcome alone decides. Both
 * time bounds are inclusive.
 */
const wanted = (query: z.output<typeof logQuery>) => (event: SecurityEvent) =>
  (query.event_name ?? event.event_name) === event.event_name &&
  (query.actor_id ?? event.actor_user_id) === event.actor_user_id &&
  (query.target_id ?? event.target_id) === event.target_id &&
  (query.outcome ?? event.outcome) === event.outcome &&
  event.occurred_at >= (query.since ?? '') &&
  (!query.until || event.occurred_at <= query.until)

export function securityLogRoutes({ holding }: Routes, { data }: World) {
  const { log } = data.access
  const readers = holding('view_security_log')

  readers.get('/access/security-log', { query: logQuery }, ({ query }) => {
    // The 50 applies to pages only; the export has no such default.
    const { limit = 50, cursor } = query
    const newest = { by: ({ occurred_at }: SecurityEvent) => occurred_at, newestFirst: true }
    const { items, next_cursor } = pageOf(log.filter(wanted(query)), newest, { limit, cursor })
    return { events: items, next_cursor }
  })
  readers.get('/access/security-log/export', { query: logQuery }, ({ query }) => {
    // Without a limit, slice(0, undefined) keeps every matching row. The rows stay in the order of
    // the log.
    const rows = log
      .filter(wanted(query))
      .slice(0, query.limit)
      .map(({ occurred_at, event_name, outcome, actor_user_id, target_id }) =>
        [occurred_at, event_name, outcome, actor_user_id, target_id].join(','),
      )
    const header = 'occurred_at,event_name,outcome,actor_user_id,target_id'
    // The empty last entry makes the text end with a line break. An export without matches still
    // has its header.
    return new Response([header, ...rows, ''].join('\n'), {
      headers: { 'content-type': 'text/csv' },
    })
  })
}
