import { z } from 'zod'
import { isoTime } from '../clock.ts'
import type { Person } from '../data/people.ts'
import { notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { wholeNumber } from '../http/schemas.ts'
import type { World } from '../world.ts'

const EVENT_PAGE = 100

/** A page of a list whose cursor is the position it goes on from. */
function pageOf<Item>(items: readonly Item[], limit: number, cursor: string | undefined) {
  const start = Number(cursor ?? 0)
  const end = start + limit
  return { page: items.slice(start, end), next_cursor: end < items.length ? String(end) : null }
}

export function calendarRoutes({ signedIn }: Routes, { clock, data }: World) {
  const sourcesOf = (user: Person) =>
    data.calendar.sources.filter(({ user_id }) => user_id === user.id)

  const listQuery = z.strictObject({ limit: wholeNumber, cursor: z.string().optional() })
  const catalogue = (user: Person, query: z.output<typeof listQuery>) => {
    // The deployment syncs on its own; whoever looks finds what is a moment old.
    const last_synced_at = isoTime(clock.now() - 20_000)
    const { page, next_cursor } = pageOf(sourcesOf(user), query.limit, query.cursor)
    const sources = page.map(({ user_id: _owner, ...source }) => ({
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
      const source = sourcesOf(user).find(({ id }) => id === param('sourceId'))
      if (!source) throw notFound('No such calendar')
      return Object.assign(source, body)
    },
  )
  signedIn.post('/calendar/refresh', {}, () => ({ status: 'accepted' }))

  const eventQuery = z.strictObject({
    start: z.iso.datetime(),
    end: z.iso.datetime(),
    limit: wholeNumber.optional(),
    cursor: z.string().optional(),
  })
  signedIn.get('/calendar/events', { query: eventQuery }, ({ query, user }) => {
    const shown = new Set(
      sourcesOf(user)
        .filter(({ selected }) => selected)
        .map(({ id }) => id),
    )
    const inWindow = data.calendar.events
      .filter(({ source_id }) => shown.has(source_id))
      .filter(({ start_at, end_at }) => start_at < query.end && end_at > query.start)
      .sort((one, other) => one.start_at.localeCompare(other.start_at))
    const { page, next_cursor } = pageOf(inWindow, query.limit ?? EVENT_PAGE, query.cursor)
    return { events: page, next_cursor }
  })
}
