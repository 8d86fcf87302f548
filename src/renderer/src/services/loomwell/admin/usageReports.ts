import {
  type Checked,
  flag,
  having,
  isTime,
  listOf,
  nullable,
  number,
  text,
  where,
} from '@shared/json/checks'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'

export type TimeRange =
  | 'today'
  | 'yesterday'
  | 'last_7_days'
  | 'last_30_days'
  | 'this_month'
  | 'last_month'
  | 'last_12_months'

interface Grouping {
  groupBy: 'day' | 'month'
}

/** The deployment decides which days a preset means, in its own time zone. */
export type UsageQuery = Grouping &
  (
    | { timeRange: TimeRange }
    /** Calendar days such as 2027-01-04, both of them included. */
    | { timeRange: 'custom'; startDate: string; endDate: string }
  )

const CALENDAR_DAY = /^\d{4}-\d{2}-\d{2}$/
/** A day, never a moment: that would be another day elsewhere. */
const calendarDay = where(text, (day) => CALENDAR_DAY.test(day) && !Number.isNaN(Date.parse(day)))
const days = {
  start: calendarDay,
  /** The day after the last one. */
  end: calendarDay,
}
const period = { ...days, /** It is still in progress. */ live: flag }

const head = { range: having(days), /** Of the deployment. */ timezone: text }
const current = { current_day: nullable(calendarDay) }

const tokens = {
  combined_tokens: number,
  reported_tokens: number,
  input_tokens: number,
  output_tokens: number,
  cached_input_tokens: number,
  invocations: number,
}
const isTokenCounts = having(tokens)
const isTokenUser = having({
  user: having({ id: text, label: text, is_active: flag }),
  summary: isTokenCounts,
  periods: listOf(having({ ...period, ...tokens })),
})
const isTokenReport = having(
  { ...head, summary: isTokenCounts, users: listOf(isTokenUser) },
  { ...current, coverage: nullable(having({}, { capture_started_at: nullable(isTime) })) },
)

const turns = { billable_turns: number }
const isTurnCount = having(turns)
const isTurnPeriod = having({ ...period, ...turns })
const isTurnsUser = having({
  user: having({
    /** Null for somebody who was deleted, and for what nobody can be named for. */
    id: nullable(text),
    label: text,
    is_active: flag,
  }),
  summary: isTurnCount,
  periods: listOf(isTurnPeriod),
})
const isTurnsReport = having(
  { ...head, summary: isTurnCount, periods: listOf(isTurnPeriod), users: listOf(isTurnsUser) },
  current,
)

export interface Days {
  start: string
  end: string
}
export interface Period extends Days {
  live: boolean
}
export type TokenCounts = Checked<typeof isTokenCounts>
export type TokenUser = Checked<typeof isTokenUser>
export type TokenReport = Checked<typeof isTokenReport>
export type TurnsUser = Checked<typeof isTurnsUser>
export type TurnsReport = Checked<typeof isTurnsReport>

function searchOf(query: UsageQuery): string {
  const search = new URLSearchParams({ time_range: query.timeRange, group_by: query.groupBy })
  if (query.timeRange === 'custom') {
    search.set('start_date', query.startDate)
    search.set('end_date', query.endDate)
  }
  return search.toString()
}

/** Who used how much. Sums would be wrong without a row, so one that cannot be read is never left out. */
export function createUsageReports(transport: LoomwellTransport) {
  const read = (subject: string, query: UsageQuery, signal?: AbortSignal) =>
    transport.fetchLoomwellJson(`/admin/${subject}/report?${searchOf(query)}`, {
      cache: 'no-store',
      signal,
    })
  return {
    getTokenUsage: async (query: UsageQuery, signal?: AbortSignal): Promise<TokenReport> =>
      admit(await read('token-usage', query, signal), isTokenReport),
    getBillableTurns: async (query: UsageQuery, signal?: AbortSignal): Promise<TurnsReport> =>
      admit(await read('billable-turns', query, signal), isTurnsReport),
  }
}
