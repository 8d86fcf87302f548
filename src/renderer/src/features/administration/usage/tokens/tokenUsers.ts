import type {
  TokenCounts,
  TokenReport,
  TokenUser,
} from '@renderer/services/loomwell/admin/usageReports'
import type { Bar } from '../chart/UsageBarChart'
import type { Sorting } from '../users/userList'

export type TokenField = 'name' | Exclude<keyof TokenCounts, 'cached_input_tokens' | 'invocations'>

/** Users with the same count stand in the order of their names, whichever end of the list comes first. */
export function sortTokenUsers(
  users: readonly TokenUser[],
  { field, isDescending }: Sorting<TokenField>,
): TokenUser[] {
  const byName = (one: TokenUser, other: TokenUser) =>
    one.user.label.localeCompare(other.user.label)
  const byField = (one: TokenUser, other: TokenUser) =>
    field === 'name' ? byName(one, other) : one.summary[field] - other.summary[field]
  return users.toSorted(
    (one, other) =>
      (isDescending ? -1 : 1) * byField(one, other) ||
      byName(one, other) ||
      one.user.id.localeCompare(other.user.id),
  )
}

export const hasTokens = ({ periods }: TokenUser) =>
  periods.some(({ combined_tokens, invocations }) => combined_tokens > 0 || invocations > 0)

export const tokenBars = ({ periods }: TokenUser): Bar[] =>
  periods.map((period) => ({ ...period, value: period.combined_tokens }))

/** What all of them took together: the periods of each are the same. */
export const sumOfTokens = ({ users }: TokenReport): Bar[] =>
  (users[0]?.periods ?? []).map((period, index) => ({
    ...period,
    value: users.reduce((sum, { periods }) => sum + (periods[index]?.combined_tokens ?? 0), 0),
  }))
