/*
 * One format made once has to follow the time zone of the moment, including summer time, and gives
 * a dash for an invalid date.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { localFormat } from './localFormat'

afterEach(() => vi.unstubAllEnvs())

it('follows the clocks of somebody who travels, and those that change in spring', () => {
  vi.stubEnv('TZ', 'Europe/Lisbon')
  const { format } = localFormat({ dateStyle: 'medium', timeStyle: 'short' })
  // The space before AM may be a special one, depending on the language data.
  const plain = (text: string) => format(new Date(text)).replace(/\s/g, ' ')
  expect(plain('2027-01-05T09:08:00Z')).toBe('Jan 5, 2027, 9:08 AM')
  expect(plain('2027-07-05T09:08:00Z')).toBe('Jul 5, 2027, 10:08 AM')
  // The same format is used again: 18:08 UTC is 3:08 on the next day in Tokyo.
  vi.stubEnv('TZ', 'Asia/Tokyo')
  expect(plain('2027-01-05T18:08:00Z')).toBe('Jan 6, 2027, 3:08 AM')
})

it('has a sign for what is no time', () => {
  expect(localFormat({ dateStyle: 'medium' }).format(new Date('soon'))).toBe('—')
})
