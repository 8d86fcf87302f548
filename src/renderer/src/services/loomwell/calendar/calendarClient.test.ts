/*
 * Tests the calendar client in two ways: against a stub that serves one calendar per page, to
 * check how pages are followed, and against a started test deployment, to check that switching a
 * calendar off hides its events. The last test calls the row parser directly with fields that
 * cannot be read.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { createCalendarClient } from './calendarClient'
import { parseCalendarEvent } from './calendarRecords'

const source = (id: string) => ({ id, name: id, selected: true })

/** Answers each cursor with a page of one calendar. */
function pagesOf(nextOf: (cursor: number) => number | null) {
  const asked: string[] = []
  const client = createCalendarClient({
    fetchLoomwellJson: async (path) => {
      asked.push(path)
      // The first request has no cursor, and `Number(null)` is 0, so the pages count from 0.
      const cursor = Number(new URLSearchParams(path.split('?')[1]).get('cursor'))
      const next = nextOf(cursor)
      return { sources: [source(`${cursor}`)], next_cursor: next && `${next}`, window_days: 30 }
    },
  })
  return { asked, client }
}

it('joins the pages of a long list of calendars', async () => {
  const { asked, client } = pagesOf((cursor) => (cursor < 2 ? cursor + 1 : null))
  const { sources, windowDays } = await client.sources()
  expect(sources.map(({ id }) => id)).toEqual(['0', '1', '2'])
  expect(windowDays).toBe(30)
  expect(asked[1]).toBe('/calendar/sources?limit=200&cursor=1')
})

// In the first row page 0 leads to 1 and page 1 leads to 1 again, which is noticed after two
// requests. In the second each cursor is new, so only the limit of 20 pages ends it.
it.each([
  ['goes in circles', () => 1, 'Calendar list could not be completed.', 2],
  ['never ends', (cursor: number) => cursor + 1, 'Too many calendars to display.', 20],
])('gives up on a list that %s', async (_, nextOf, reason, requests) => {
  const { asked, client } = pagesOf(nextOf)
  await expect(client.sources()).rejects.toThrow(reason)
  expect(asked).toHaveLength(requests)
})

it('reads the events of the calendars that are switched on', async () => {
  const deployment = await startDeployment()
  const client = createCalendarClient(connectAsPage(signInTo(deployment).session))
  const day = 24 * 60 * 60 * 1000
  const [start, end] = [-6, 24].map((days) => new Date(Date.now() + days * day))
  if (!start || !end) return expect.unreachable()
  const shown = async () => {
    const { events } = await client.events({ start, end })
    return new Set(events.map(({ sourceId }) => sourceId))
  }
  const { sources } = await client.sources()
  // Relies on every calendar of the test deployment being switched on and having an event within
  // these 30 days.
  expect(await shown()).toEqual(new Set(sources.map(({ id }) => id)))
  const [first] = sources
  if (!first) return expect.unreachable()
  await client.select(first.id, false)
  expect(await shown()).not.toContain(first.id)
})

it('keeps an event of which something cannot be read, and opens only safe links', () => {
  const times = { start_at: '2026-05-04T10:00:00Z', end_at: '2026-05-04T11:00:00Z' }
  const row = {
    id: 'e',
    source_id: 's',
    title: null,
    location: 5,
    join_url: 'http://meet',
    ...times,
  }
  expect(parseCalendarEvent(row)).toMatchObject({
    title: '(No title)',
    location: undefined,
    joinUrl: null,
    attendees: [],
  })
  // Unlike a title or a place, a time that cannot be read costs the whole event.
  expect(parseCalendarEvent({ ...row, end_at: 'soon' })).toBeUndefined()
})
