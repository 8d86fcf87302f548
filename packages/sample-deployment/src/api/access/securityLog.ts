import { z } from 'zod'
import type { SecurityEvent } from '../../data/access/desk.ts'
import type { Routes } from '../../http/routes.ts'
import { wholeNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'
import { pageOf, type AccessGate } from './gate.ts'

const logQuery = z.strictObject({
  limit: wholeNumber.optional(),
  cursor: z.string().optional(),
  event_name: z.string().optional(),
  actor_id: z.string().optional(),
  target_id: z.string().optional(),
  outcome: z.enum(['attempt', 'authorized', 'denied', 'succeeded', 'failed']).optional(),
  since: z.iso.datetime().optional(),
  until: z.iso.datetime().optional(),
})

const wanted = (query: z.output<typeof logQuery>) => (event: SecurityEvent) =>
  (query.event_name ?? event.event_name) === event.event_name &&
  (query.actor_id ?? event.actor_user_id) === event.actor_user_id &&
  (query.target_id ?? event.target_id) === event.target_id &&
  (query.outcome ?? event.outcome) === event.outcome &&
  event.occurred_at >= (query.since ?? '') &&
  (!query.until || event.occurred_at <= query.until)

export function securityLogRoutes({ signedIn }: Routes, world: World, admit: AccessGate) {
  const { log } = world.data.access

  signedIn.get('/access/security-log', { query: logQuery }, ({ query, user }) => {
    admit(user, 'view_security_log')
    const { limit = 50, cursor = '0' } = query
    const { items, next_offset } = pageOf(log.filter(wanted(query)), {
      limit,
      offset: Number(cursor),
    })
    return { events: items, next_cursor: next_offset === null ? null : String(next_offset) }
  })
  signedIn.get('/access/security-log/export', { query: logQuery }, ({ query, user }) => {
    admit(user, 'view_security_log')
    const rows = log
      .filter(wanted(query))
      .slice(0, query.limit)
      .map(({ occurred_at, event_name, outcome, actor_user_id, target_id }) =>
        [occurred_at, event_name, outcome, actor_user_id, target_id].join(','),
      )
    const header = 'occurred_at,event_name,outcome,actor_user_id,target_id'
    return new Response([header, ...rows, ''].join('\n'), {
      headers: { 'content-type': 'text/csv' },
    })
  })
}
