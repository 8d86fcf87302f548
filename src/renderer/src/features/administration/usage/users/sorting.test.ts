/*
 * Pins down how two user lists order people with equal usage, which differs between them. Token
 * users keep ties in the same order whichever way the list runs, whereas the list of billable
 * turns is reversed as a whole.
 */
import { expect, it } from 'vitest'
import type { TokenUser, TurnsUser } from '@renderer/services/loomwell/admin/usageReports'
import { sortTokenUsers } from '../tokens/tokenUsers'
import { sortTurnsUsers } from '../turns/turnsUsers'

const tokenUser = (label: string, id: string, count: number): TokenUser => ({
  user: { id, label, is_active: true },
  summary: {
    combined_tokens: count,
    reported_tokens: 0,
    input_tokens: 0,
    output_tokens: 0,
    cached_input_tokens: 0,
    invocations: 0,
  },
  periods: [],
})
const turnsUser = (label: string, id: string | null, billable_turns: number): TurnsUser => ({
  user: { id, label, is_active: true },
  summary: { billable_turns },
  periods: [],
})

it('keeps users with the same tokens in the order of their names in both directions', () => {
  // The two called Bo come in with id 2 before id 1, so expecting 1 before 2 proves that equal
  // names are ordered by id.
  const users = [tokenUser('Bo', '2', 5), tokenUser('Bo', '1', 5), tokenUser('Ada', '3', 5)]
  const idsWhen = (isDescending: boolean) =>
    sortTokenUsers([...users, tokenUser('Cy', '4', 9)], { field: 'combined_tokens', isDescending })
      .map(({ user }) => user.id)
      .join('')
  // Cy, with 9 tokens, moves from first to last, while 3, 1, 2 stay as they are.
  expect([idsWhen(true), idsWhen(false)]).toEqual(['4312', '3124'])
})

it('turns the whole list of billable turns around, with those that nobody can be named for', () => {
  const users = [turnsUser('Bo', 'b', 5), turnsUser('Deleted', null, 5), turnsUser('Ada', 'a', 9)]
  const labelsWhen = (isDescending: boolean) =>
    sortTurnsUsers(users, { field: 'billable_turns', isDescending }).map(({ user }) => user.label)
  // Bo and Deleted both have 5 turns and swap places between the two directions.
  expect(labelsWhen(true)).toEqual(['Ada', 'Deleted', 'Bo'])
  expect(labelsWhen(false)).toEqual(['Bo', 'Deleted', 'Ada'])
})
