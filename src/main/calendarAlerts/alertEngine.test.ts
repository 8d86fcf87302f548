/*
 * Tests the alert engine against a calendar held in memory, with a clock that moves when a test
 * sets it. Each test changes the calendar, the identity or the clock, lets the requests settle and
 * calls tick. What matters is then read from the recorded notifications and requests.
 */
import { expect, it } from 'vitest'
import { createAlertEngine, type AlertIdentity } from './alertEngine'
import { MINUTE } from './calendar'

const at = (time: number) => new Date(time).toISOString()
const START = Date.UTC(2026, 0, 5, 9)
/**
 * The fake requests settle in microtasks, which all run before setImmediate fires, so after this a
 * refresh has finished.
 */
const answered = () => new Promise(setImmediate)

/** One user's calendar as the deployment tells it, with a clock that the test sets. */
function watchCalendar() {
  // Tests change this object in place. The engine keeps the rows it was given without copying
  // them, so a changed event also shows in a snapshot already taken.
  const calendar = {
    now: START,
    identity: { userId: 'maria', baseUrl: 'https://team.example/v1', accessToken: 'one' },
    source: { id: 's', selected: true, stale: false, error: '', last_synced_at: at(START) },
    event: {
      id: 'e',
      source_id: 's',
      title: 'Launch',
      start_at: at(START + 10 * MINUTE),
      status: 'active',
      all_day: false,
    },
    cursor: null as string | null,
    canSave: true,
  }
  const signedIn: { identity: AlertIdentity | null } = { identity: calendar.identity }
  const saved = new Set<string>()
  const notifications: [title: string, body: string][] = []
  const requests: [token: string, path: string][] = []
  const engine = createAlertEngine({
    now: () => calendar.now,
    identity: () => signedIn.identity,
    async request({ accessToken }, path) {
      requests.push([accessToken, path])
      const list = path.startsWith('/calendar/events') ? 'events' : 'sources'
      const row = list === 'events' ? calendar.event : calendar.source
      // Each page carries the same cursor, so any cursor other than null makes the list go round
      // in a circle.
      return { [list]: [row], next_cursor: calendar.cursor }
    },
    ledger: {
      has: (key) => saved.has(key),
      add(key) {
        if (!calendar.canSave) throw new Error('The disk is full.')
        saved.add(key)
      },
    },
    notify: (...notification) => notifications.push(notification),
  })
  return { calendar, signedIn, engine, notifications, requests }
}

// The limits are exact: a wait of 600,000 ms is announced, one millisecond more is not, and
// neither is a wait of zero. A source may have been synced at most three minutes ago.
it.each([
  ['in ten minutes', {}, {}, 1],
  ['in eleven minutes', {}, { start_at: at(START + 10 * MINUTE + 1) }, 0],
  ['now', {}, { start_at: at(START) }, 0],
  ['all day', {}, { all_day: true }, 0],
  ['never, being cancelled', {}, { status: 'cancelled' }, 0],
  ['in a calendar that the user hides', { selected: false }, {}, 0],
  ['in a calendar that is out of date', { stale: true }, {}, 0],
  ['in a calendar with an error', { error: 'No access' }, {}, 0],
  ['in a calendar synced four minutes ago', { last_synced_at: at(START - 4 * MINUTE) }, {}, 0],
  ['in a calendar that was never synced', { last_synced_at: null }, {}, 0],
  ['at no sound time', {}, { start_at: 'soon' }, 0],
])('announces what begins %s as often as it should', async (_, source, event, times) => {
  const { calendar, engine, notifications } = watchCalendar()
  Object.assign(calendar.source, source)
  Object.assign(calendar.event, event)
  engine.available('a')
  // The snapshot has to be there before the first tick, because tick announces from what it holds
  // and fetches afterwards.
  await answered()
  engine.tick()
  // The second tick still finds the event due; the key in the ledger keeps the count at one.
  engine.tick()
  expect(notifications).toHaveLength(times)
})

it('announces an event once for each deployment, and again when it moves', async () => {
  const { calendar, engine, notifications } = watchCalendar()
  calendar.event.title = 'x'.repeat(300)
  engine.available('a')
  engine.available('b')
  await answered()
  engine.tick()
  // The instance id is part of the ledger key, so the same event counts once for "a" and once for
  // "b".
  expect(notifications).toHaveLength(2)
  // "Starting soon: " takes 15 of the 200 characters, which leaves 185 for the title.
  expect(notifications[0]?.[0]).toMatch(/^Starting soon: x{185}$/)
  expect(notifications[0]?.[1]).toMatch(/^Starts at \d\d:\d\d/)
  // The start time is part of the key as well, so the moved event is new to both deployments and
  // the count goes from two to four.
  calendar.event.start_at = at(START + 5 * MINUTE)
  await answered()
  engine.tick()
  await answered()
  engine.tick()
  expect(notifications).toHaveLength(4)
})

it('announces nothing that it could not note, until it can', async () => {
  const { calendar, engine, notifications } = watchCalendar()
  calendar.canSave = false
  engine.available('a')
  await answered()
  engine.tick()
  expect(notifications).toEqual([])
  calendar.canSave = true
  // Needs no waiting: the old snapshot stays in place while the refresh from the tick before is
  // under way.
  engine.tick()
  expect(notifications).toHaveLength(1)
})

it.each([
  ['is 90 seconds old', ({ calendar }) => void (calendar.now += 90_001)],
  ['comes from before the machine slept', ({ engine }) => engine.invalidate()],
  [
    'belongs to a user who left',
    ({ calendar, signedIn }) => void (signedIn.identity = { ...calendar.identity, userId: 'ines' }),
  ],
] as [string, (watched: ReturnType<typeof watchCalendar>) => void][])(
  'does not believe a calendar that %s',
  async (_, happen) => {
    const watched = watchCalendar()
    watched.engine.available('a')
    await answered()
    happen(watched)
    watched.engine.tick()
    expect(watched.notifications).toEqual([])
  },
)

it('reads every page with the newest token, and never in a circle', async () => {
  const { calendar, signedIn, engine, notifications, requests } = watchCalendar()
  engine.available('a')
  await answered()
  signedIn.identity = { ...calendar.identity, accessToken: 'two' }
  // The user and the address are unchanged, so the watch stays and nothing is fetched; the new
  // token is picked up by the next request.
  engine.available('a')
  expect(requests).toEqual([
    ['one', '/calendar/cached-sources?limit=200'],
    [
      'one',
      `/calendar/events?start=${encodeURIComponent(at(START))}&end=${encodeURIComponent(at(START + 1440 * MINUTE))}&limit=200`,
    ],
  ])
  // The first page hands out this cursor and the second repeats it. The refresh then fails before
  // it asks for events, and the snapshot is dropped.
  calendar.cursor = 'a/b'
  await engine.refresh('a')
  expect(requests.slice(2)).toEqual([
    ['two', '/calendar/cached-sources?limit=200'],
    ['two', '/calendar/cached-sources?limit=200&cursor=a%2Fb'],
  ])
  engine.tick()
  expect(notifications).toEqual([])
})
