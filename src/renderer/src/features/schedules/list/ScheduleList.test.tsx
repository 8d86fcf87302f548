/*
 * Renders the list with the default filter, to check that a status missing from the known ones
 * still gets its card, labelled by its own words.
 */
import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { ScheduleList } from './ScheduleList'
import { DEFAULT_VISIBLE_STATUSES } from './scheduleStatuses'

it('lists a schedule in a state that only newer deployments know, whatever the filter hides', () => {
  const schedule = { id: 'a', prompt: 'Sum it up.', kind: 'recurring', timezone: 'UTC' }
  const schedules = [
    { ...schedule, title: 'Figures', status: 'on_hold' },
    { ...schedule, title: 'Samples', status: 'cancelled' },
  ]
  render(
    <ScheduleList
      schedules={schedules}
      visible={DEFAULT_VISIBLE_STATUSES}
      selectedId={null}
      onVisible={() => {}}
      onSelect={() => {}}
      onCreate={() => {}}
    />,
  )
  // 'Samples' is cancelled, a known status outside the default filter, so one card is left. Its
  // text joins title and pill without a space.
  expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^FiguresOn hold/),
  ])
})
