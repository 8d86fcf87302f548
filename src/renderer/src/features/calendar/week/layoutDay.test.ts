/*
 * Checks the layout of a single day from a table: each row has a name, the events as pairs of
 * times, and the blocks expected. Blocks are compared in the order of the layout, which may differ
 * from that of the events given.
 */
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { expect, it } from 'vitest'
import { layoutDay } from './layoutDay'

const date = new Date(2026, 4, 5)
/**
 * Without an offset these are read as local time, like the date above.
 */
const at = (time: string) => new Date(`2026-05-${time}`).getTime()

/** "05T09:00 05T11:00" */
const eventOf = (times: string): CalendarEvent => {
  const [start = NaN, end = NaN] = times.split(' ').map(at)
  const rest = { sourceId: 's', title: '', isAllDay: false, joinUrl: null, attendees: [] }
  return { id: times, start, end, ...rest }
}

// Minutes count from midnight, so 09:00 is 540. In the first row column 1 is free again at 600,
// and the event at 660 starts a new group with the full width.
it.each<[string, string[], [start: number, end: number, column: number, columns: number][]]>([
  [
    'reuses a column that is free again',
    ['05T09:00 05T11:00', '05T09:30 05T10:00', '05T10:00 05T10:30', '05T11:00 05T12:00'],
    [
      [540, 660, 0, 2],
      [570, 600, 1, 2],
      [600, 630, 1, 2],
      [660, 720, 0, 1],
    ],
  ],
  [
    'puts the longer one first',
    ['05T09:00 05T09:30', '05T09:00 05T10:00'],
    [
      [540, 600, 0, 2],
      [540, 570, 1, 2],
    ],
  ],
  [
    'keeps short events large enough, and within the day',
    ['05T08:00 05T08:05', '05T23:50 05T23:55'],
    [
      [480, 500, 0, 1],
      [1430, 1440, 0, 1],
    ],
  ],
  [
    'cuts what began the day before or goes on',
    ['04T22:00 05T02:00', '05T22:00 06T02:00', '05T21:00 06T00:00'],
    [
      [0, 120, 0, 1],
      [1260, 1440, 0, 2],
      [1320, 1440, 1, 2],
    ],
  ],
])('%s', (_, events, blocks) => {
  const layout = layoutDay(events.map(eventOf), date)
  expect(
    layout.map(({ startMinute, endMinute, column, columns }) => [
      startMinute,
      endMinute,
      column,
      columns,
    ]),
  ).toEqual(blocks)
})
