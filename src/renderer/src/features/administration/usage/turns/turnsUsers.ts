import type { TurnsReport, TurnsUser } from '@renderer/services/loomwell/admin/usageReports'
import type { Bar } from '../chart/UsageBarChart'
import type { Sorting } from '../users/userList'

export type TurnsField = 'name' | 'billable_turns'

/** Usage that nobody can be named for has only a label. */
export const keyOf = ({ user }: TurnsUser) =>
  user.id === null ? `unattributed:${user.label}` : `user:${user.id}`

/** The other direction turns the whole list around, also among users with the same count. */
export function sortTurnsUsers(
  users: readonly TurnsUser[],
  { field, isDescending }: Sorting<TurnsField>,
): TurnsUser[] {
  const countOf = ({ summary }: TurnsUser) => (field === 'name' ? 0 : summary.billable_turns)
  const direction = isDescending ? -1 : 1
  return users.toSorted(
    (one, other) =>
      direction *
      (countOf(one) - countOf(other) ||
        one.user.label.localeCompare(other.user.label) ||
        keyOf(one).localeCompare(keyOf(other))),
  )
}

type Counted = Pick<TurnsReport, 'summary' | 'periods'>

export const hasTurns = ({ summary, periods }: Counted) =>
  [summary, ...periods].some(({ billable_turns }) => billable_turns > 0)

export const turnsBars = ({ periods }: Counted): Bar[] =>
  periods.map((period) => ({ ...period, value: period.billable_turns }))
