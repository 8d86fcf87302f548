/*
 * Pages through the log of tool server connections, newest first, for holders of the capability to
 * view the security log. The size of a page is fixed.
 */
import { z } from 'zod'
import { cursor, pageOf } from '../../http/paging.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

const PAGE = 25

/** Who has added, changed or authorized connections to tool servers. */
export function connectionLogRoutes({ holding }: Routes, { data }: World) {
  // The client sends the cursor as before; pageOf receives it as cursor.
  const query = z.strictObject({ before: cursor.optional() })
  holding('view_security_log').get('/admin/mcp-connection-log', { query }, ({ query }) => {
    const { items, next_cursor } = pageOf(
      data.connectionLog.events,
      { by: ({ occurred_at }) => occurred_at, newestFirst: true },
      { limit: PAGE, cursor: query.before },
    )
    return { events: items, next_cursor }
  })
}
