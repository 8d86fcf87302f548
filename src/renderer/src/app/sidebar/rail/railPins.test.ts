import { expect, it } from 'vitest'
import { parsePins } from './railPins'

it.each([
  [
    ['workflows', 'old page', 'schedules', 3],
    ['inbox', 'chat', 'files', 'schedules', 'workflows'],
  ],
  [[], ['inbox', 'chat', 'files']],
  [{ inbox: true }, ['inbox', 'chat', 'files', 'calendar', 'recordings']],
  [undefined, ['inbox', 'chat', 'files', 'calendar', 'recordings']],
])('reads the kept pins %j as %j', (stored, pins) => {
  expect(parsePins(stored)).toEqual(pins)
})
