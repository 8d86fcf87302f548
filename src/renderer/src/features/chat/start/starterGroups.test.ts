/*
 * Checks the limit of seven days: below it, or with a date ahead of now, there are five groups;
 * from exactly seven days on, or without a readable date, four.
 */
import { expect, it } from 'vitest'
import { starterPromptGroups } from './starterGroups'

const DAY = 24 * 60 * 60 * 1000
const now = Date.parse('2026-03-09T12:00:00Z')

it.each([
  ['an account of six days and 23 hours', new Date(now - 7 * DAY + 3_600_000).toISOString(), 5],
  ['an account of seven days', new Date(now - 7 * DAY).toISOString(), 4],
  ['an account from a clock that runs ahead', new Date(now + DAY).toISOString(), 5],
  ['an account of unknown age', undefined, 4],
  ['an account of unreadable age', 'yesterday', 4],
])('offers %s its groups of prompts', (_whose, createdAt, count) => {
  expect(starterPromptGroups(createdAt, now)).toHaveLength(count)
})
