/*
 * Checks through the rendered DOM how rows are grouped into lines, when a command starts folded
 * and how the details of a calendar change read. The row helper builds a plain row, to which the
 * tests add a command or a calendar change.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { CalendarChange } from '../activities/liveActivity'
import type { ActivityBubbleRow } from '../activities/rowList'
import { ActivityList } from './ActivityList'

const row = (iconKey: ActivityBubbleRow['iconKey'], label: string): ActivityBubbleRow => ({
  iconKey,
  label,
})
const linesOf = (rows: ActivityBubbleRow[]) => {
  const { container, unmount } = render(<ActivityList rows={rows} />)
  // Rows inside a run would match this selector too, because their nested list has the same class;
  // a folded run must render none of them for the count to hold.
  const lines = [...container.querySelectorAll('.activity-list > li')].map(
    (line) => line.textContent,
  )
  unmount()
  return lines
}

test('searches in one place that follow one another share a line', () => {
  const web = row('globe', 'tides')
  expect(linesOf([web, web, row('search', 'plan'), row('read', 'a.md'), web])).toEqual([
    'Searched the web · 2 queries',
    'plan',
    'a.md',
    'tides',
  ])
  render(<ActivityList rows={[web, web]} />)
  fireEvent.click(screen.getByRole('button', { expanded: false }))
  expect(screen.getAllByText('tides')).toHaveLength(2)
})

test('only a long command begins folded', () => {
  // The text has exactly as many lines as asked for: 4 is still shown whole, 5 is one too many,
  // and the line cut off is the one with pwd.
  const command = (lines: number) => ({
    ...row('computer', 'Ran Command'),
    command: 'ls\n'.repeat(lines - 1) + 'pwd',
  })
  const { rerender } = render(<ActivityList rows={[command(4)]} />)
  expect(screen.queryByRole('button')).toBeNull()
  rerender(<ActivityList rows={[command(5)]} />)
  expect(screen.queryByText(/pwd/)).toBeNull()
  fireEvent.click(screen.getByText('Show full command (5 lines)'))
  expect(screen.queryByText(/pwd/)).not.toBeNull()
})

// The patterns use \s because Intl may put a special space before AM. For the unknown zone only
// the minutes are matched, since the time falls back to the zone of the device.
test.each<[string, Partial<CalendarChange>, RegExp]>([
  [
    'a day is the same everywhere',
    { all_day: true, start_date: '2026-03-05' },
    /^Created · .*5.*2026, All day · Google Calendar$/,
  ],
  [
    'the zone is told once',
    { start: '2026-03-05T09:00Z', end: '2026-03-05T10:00Z', timezone: 'UTC', attendee_count: 1 },
    /9:00\sAM–10:00\sAM\sUTC · Google Calendar · 1 attendee$/,
  ],
  [
    'an end on another day names it',
    { start: '2026-03-05T09:00Z', end: '2026-03-06T10:00Z', timezone: 'UTC' },
    /–Fri, Mar 6.*10:00/,
  ],
  ['an unknown zone', { start: '2026-03-05T09:00Z', timezone: 'Moon/Tycho' }, /:00/],
  ['no date at all', { start: 'soon' }, /· soon ·/],
])('calendar changes: %s', (_case, more, text) => {
  const calendarChange: CalendarChange = {
    event_id: 'e',
    operation_id: 'o',
    provider: 'google',
    action: 'created',
    ...more,
  }
  const { container } = render(
    <ActivityList rows={[{ ...row('calendar', 'm'), calendarChange }]} />,
  )
  expect(container.querySelector('.activity-details')?.textContent).toMatch(text)
})
