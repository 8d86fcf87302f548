/*
 * Reports tokens and billable turns by day or by month. Both reports go through `count`, which
 * turns the query into a range of days, cuts the range into periods and adds up each consumer's
 * turns in each period. Ranges and periods include their start and exclude their end, so
 * neighbouring periods share no day and leave no gap. The handlers only convert these counts, into
 * tokens or into billed turns, and rely on each `turns` list having the order of `periods`.
 */
import { z } from 'zod'
import { DAY, isoTime } from '../../clock.ts'
import {
  addDays,
  type Consumer,
  consumersAmong,
  dateIn,
  type Days,
  turnsOn,
} from '../../data/usage.ts'
import { InvalidRequest } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/**
 * Long enough for a whole leap year.
 */
const MOST_DAYS = 366
/**
 * Earlier days count as zero. A custom range may still begin before them, as its length and its
 * end are checked but not its age.
 */
const CAPTURED_DAYS = 420

const presets = [
  'today',
  'yesterday',
  'last_7_days',
  'last_30_days',
  'this_month',
  'last_month',
  'last_12_months',
] as const
const group_by = z.enum(['day', 'month'])
/**
 * The strict objects keep the two forms apart: a preset with a `start_date` is refused, and so is
 * `custom` without both dates.
 */
const report = z.union([
  z.strictObject({ time_range: z.enum(presets), group_by }),
  z.strictObject({
    time_range: z.literal('custom'),
    group_by,
    start_date: z.iso.date(),
    end_date: z.iso.date(),
  }),
])
type ReportQuery = z.output<typeof report>

/** The first day of the month that lies so many months before or after that of a date. */
function monthOf(date: string, months = 0): string {
  const [year = 0, month = 1] = date.split('-').map(Number)
  // `Date.UTC` carries months over the turn of the year: `2024-01-15` with -1 gives `2023-12-01`.
  return new Date(Date.UTC(year, month - 1 + months)).toISOString().slice(0, 10)
}

function daysOf(query: ReportQuery, today: string): Days {
  // Ends are exclusive, so a range that includes today has to end tomorrow.
  const tomorrow = addDays(today, 1)
  switch (query.time_range) {
    case 'today':
      return { start: today, end: tomorrow }
    case 'yesterday':
      return { start: addDays(today, -1), end: today }
    case 'last_7_days':
      // Today and the six days before it make seven.
      return { start: addDays(today, -6), end: tomorrow }
    case 'last_30_days':
      return { start: addDays(today, -29), end: tomorrow }
    case 'this_month':
      return { start: monthOf(today), end: tomorrow }
    case 'last_month':
      return { start: monthOf(today, -1), end: monthOf(today) }
    case 'last_12_months':
      // The running month counts as one of the twelve, hence eleven months back.
      return { start: monthOf(today, -11), end: tomorrow }
    case 'custom':
      return chosenDays(query, today)
  }
}

function chosenDays(
  { start_date, end_date }: { start_date: string; end_date: string },
  today: string,
) {
  // Both chosen dates count, hence the added one: the same date twice is one day. Dates without a
  // time are parsed as UTC, so a change to summer time cannot make the result a fraction.
  const days = (Date.parse(end_date) - Date.parse(start_date)) / DAY + 1
  if (days < 1 || days > MOST_DAYS || end_date > today) {
    const message = `Expected up to ${MOST_DAYS} days that do not lie in the future`
    throw new InvalidRequest('query', [{ path: ['end_date'], message }])
  }
  // The chosen end is inclusive, but `Days` excludes its end.
  return { start: start_date, end: addDays(end_date, 1) }
}

function periodsOf({ start, end }: Days, groupBy: 'day' | 'month', today: string) {
  const periods: (Days & { live: boolean })[] = []
  for (let from = start; from < end;) {
    // By month, the first period may begin in mid-month and the last is cut off at the end. From
    // `2024-01-20` to `2024-02-11` this gives `2024-01-20` to `2024-02-01`, then `2024-02-01` to
    // `2024-02-11`.
    const next = groupBy === 'day' ? addDays(from, 1) : monthOf(from, 1)
    const to = next < end ? next : end
    periods.push({ start: from, end: to, live: from <= today && today < to })
    from = to
  }
  return periods
}

/** Only successful turns are billed. */
const billedOf = (turns: number) => Math.floor(turns * 0.9)

/** What the models took, and what is billed, in the days of the deployment. */
export function usageReportRoutes({ holding }: Routes, { clock, data, settings }: World) {
  const managers = holding('view_usage')

  /** Counts what `countedOf` makes of each day's turns. */
  function count(query: ReportQuery, countedOf = (turns: number) => turns) {
    const timezone = settings.reportTimezone
    // Today is taken in the time zone of the reports, and this one value sets the range, the live
    // period and the first captured day.
    const today = dateIn(timezone, clock.now())
    const firstCaptured = addDays(today, -CAPTURED_DAYS)
    const range = daysOf(query, today)
    const periods = periodsOf(range, query.group_by, today)
    const turnsIn = ({ start, end }: Days, consumer: Consumer) => {
      let turns = 0
      for (let date = start; date < end; date = addDays(date, 1)) {
        // Conversion happens per day and consumer, before adding up, so that daily and monthly
        // reports reach the same total. Billing rounds down each time: two days of 5 turns bill 4
        // + 4 = 8, whereas 10 turns at once would bill 9.
        if (date >= firstCaptured) turns += countedOf(turnsOn(date, consumer))
      }
      return turns
    }
    return {
      head: { range, timezone, current_day: today },
      periods,
      consumers: consumersAmong(data.people).map((consumer) => ({
        user: consumer.user,
        turns: periods.map((period) => turnsIn(period, consumer)),
      })),
    }
  }

  managers.get('/admin/token-usage/report', { query: report }, ({ query }) => {
    const { head, periods, consumers } = count(query)
    // Consumers without a user id are left out of both the rows and the summary here. The billable
    // report below keeps them in.
    const users = consumers.filter(({ user }) => user.id !== null)
    return {
      ...head,
      coverage: { capture_started_at: isoTime(clock.now() - CAPTURED_DAYS * DAY) },
      summary: tokensOf(sum(users.flatMap(({ turns }) => turns))),
      users: users.map(({ user, turns }) => ({
        user,
        summary: tokensOf(sum(turns)),
        periods: periods.map((period, index) => ({ ...period, ...tokensOf(turns[index]) })),
      })),
    }
  })

  managers.get('/admin/billable-turns/report', { query: report }, ({ query }) => {
    const { head, periods, consumers } = count(query, billedOf)
    const billed = (turns: readonly (number | undefined)[]) => ({ billable_turns: sum(turns) })
    return {
      ...head,
      summary: billed(consumers.flatMap(({ turns }) => turns)),
      periods: periods.map((period, index) => ({
        ...period,
        ...billed(consumers.map(({ turns }) => turns[index])),
      })),
      users: consumers.map(({ user, turns }) => ({
        user,
        summary: billed(turns),
        periods: periods.map((period, index) => ({ ...period, ...billed([turns[index]]) })),
      })),
    }
  })
}

/**
 * Reading a list by index may give undefined by its type, and such an entry counts as zero.
 */
const sum = (numbers: readonly (number | undefined)[]) =>
  numbers.reduce<number>((total, each = 0) => total + each, 0)

/** Models report a little less than what they took. */
function tokensOf(turns = 0) {
  // Every figure is a fixed multiple of the turns, so the periods add up to the summary. Ten turns
  // make 42830 input and 10050 output tokens, 52880 combined, of which 51290 are reported.
  const input_tokens = turns * 4283
  const output_tokens = turns * 1005
  return {
    combined_tokens: input_tokens + output_tokens,
    reported_tokens: turns * 5129,
    input_tokens,
    output_tokens,
    cached_input_tokens: turns * 2327,
    invocations: turns * 3,
  }
}
