/*
 * Lets people page through the calendars of their connected accounts, choose which ones count and
 * read the events of those within a time window. The lists, the choice and the events all start
 * from the same selection of sources, so a calendar whose account is disconnected vanishes from
 * all three at once. Choosing changes the stored source in place, and the next request for events
 * follows it. A refresh is accepted without doing any work.
 */
import { z } from 'zod'
import { isoTime } from '../clock.ts'
import type { CalendarEvent } from '../data/calendar.ts'
import type { Person } from '../data/people.ts'
import { invalid, notFound } from '../http/errors.ts'
import { cursor, pageOf } from '../http/paging.ts'
import type { Routes } from '../http/routes.ts'
import { positiveNumber } from '../http/schemas.ts'
import type { World } from '../world.ts'

export function calendarRoutes({ signedIn }: Routes, { clock, data }: World) {
  // The store's page size is the upper bound. Without a limit, Infinity makes the minimum fall
  // back to it; with a page size of 100, a limit of 500 gives 100 and a limit of 20 stays 20.
  const pageSize = (limit = Infinity) => Math.min(limit, data.calendar.pageSize)

  /** The calendars of the accounts that are connected now. */
  const sourcesOf = (user: Person) =>
    data.calendar.sources.filter(
      ({ provider, user_id }) =>
        user_id === user.id &&
        data.connections.some((each) => each.user_id === user_id && each.provider === provider),
    )

  // The limit is required for calendars, unlike for events.
  const listQuery = z.strictObject({ limit: positiveNumber, cursor: cursor.optional() })
  const catalogue = (user: Person, query: z.output<typeof listQuery>) => {
    // The deployment syncs on its own; whoever looks finds what is a moment old.
    const last_synced_at = isoTime(clock.now() - 20_000)
    // Keeps the cursor of the query and replaces only the limit.
    const page = { ...query, limit: pageSize(query.limit) }
    // Ordered by name before the page is cut, so the cursor continues in a stable order.
    const { items, next_cursor } = pageOf(sourcesOf(user), { by: ({ name }) => name }, page)
    // Drops the owner's id from the answer. A stale source keeps its own sync time, which is how a
    // client can see that it lags; the others get the time of 20 seconds ago.
    const sources = items.map(({ user_id: _owner, ...source }) => ({
      ...source,
      last_synced_at: source.stale ? source.last_synced_at : last_synced_at,
    }))
    return { sources, next_cursor, window_days: 30, past_window_days: 7 }
  }
  /** Names the accounts as well, because one that has to be connected again keeps its calendars. */
  signedIn.get('/calendar/cached-sources', { query: listQuery }, ({ query, user }) => ({
    ...catalogue(user, query),
    connections: data.connections
      .filter(({ user_id }) => user_id === user.id)
      .map(({ provider, reconnect_required = false }) => ({ provider, reconnect_required })),
  }))
  signedIn.get('/calendar/sources', { query: listQuery }, ({ query, user }) =>
    catalogue(user, query),
  )
  signedIn.patch(
    '/calendar/sources/:sourceId',
    { body: z.strictObject({ selected: z.boolean() }) },
    ({ body, param, user }) => {
      // Searches only what the person can see, so another person's calendar, or one of a
      // disconnected account, is answered as not found.
      const source = sourcesOf(user).find(({ id }) => id === param('sourceId'))
      if (!source) throw notFound('No such calendar')
      return Object.assign(source, body)
    },
  )
  signedIn.post('/calendar/refresh', {}, () => ({ status: 'accepted' }))

  // Times are compared as text below. That works for ISO times in UTC written with the same
  // precision, because they sort in the order they happen.
  const eventQuery = z.strictObject({
    start: z.iso.datetime(),
    end: z.iso.datetime(),
    limit: positiveNumber.optional(),
    cursor: cursor.optional(),
  })
  signedIn.get('/calendar/events', { query: eventQuery }, ({ query, user }) => {
    const { end, start } = query
    // Equal times are refused too, as such a window has no length.
    if (end <= start) throw invalid('end', 'The end lies before the start')
    // Collected once as a set, so the filter below does not go through the sources again for each
    // event.
    const shown = new Set(
      sourcesOf(user)
        .filter(({ selected }) => selected)
        .map(({ id }) => id),
    )
    // Takes events that overlap the window, not only those inside it. For 09:00 to 10:00, one from
    // 08:30 to 09:15 is included, while one ending at 09:00 or starting at 10:00 is not.
    const inWindow = data.calendar.events
      .filter(({ source_id }) => shown.has(source_id))
      .filter(({ start_at, end_at }) => start_at < end && end_at > start)
    const chronological = { by: ({ start_at }: CalendarEvent) => start_at }
    const limit = pageSize(query.limit)
    // Paging comes last, so a page is filled with events that are really shown and the cursor
    // counts none that were filtered out.
    const page = pageOf(inWindow, chronological, { limit, cursor: query.cursor })
    return { events: page.items, next_cursor: page.next_cursor }
  })
}
