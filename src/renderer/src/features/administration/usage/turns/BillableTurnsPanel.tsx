/*
 * Shows the billable turns of a deployment, or the history of one user in its place. useUsageView
 * loads the report and keeps the selection; the panel looks up the opened user in it or renders
 * tiles, chart and table. The report is tested for turns together with its users, so a total alone
 * is enough to show the figures. The state lives above both views, so closing a history brings
 * back the same page and sorting.
 */
import {
  createUsageReports,
  type TurnsReport,
  type TurnsUser,
} from '@renderer/services/loomwell/admin/usageReports'
import { useClient } from '../../useClient'
import { UsageBarChart } from '../chart/UsageBarChart'
import { countDays, formatCount, rangeLabel } from '../dates'
import { UsageReport } from '../report/UsageReport'
import { UsageTiles } from '../report/UsageTiles'
import { type UsageView, useUsageView } from '../report/useUsageView'
import { labelOf } from '../time/timeRanges'
import { pageOfUsers, shareOf } from '../users/userList'
import { type UserColumn, UserTable } from '../users/UserTable'
import { hasTurns, keyOf, sortTurnsUsers, type TurnsField, turnsBars } from './turnsUsers'
import { TurnsUserHistory } from './TurnsUserHistory'

/** The turns that are paid for, and whose they were. */
export function BillableTurnsPanel() {
  const { getBillableTurns } = useClient(createUsageReports)
  const view = useUsageView<TurnsReport, TurnsField>(getBillableTurns, 'billable_turns')
  const { query, report } = view
  // Compared by keyOf, not by id: unattributed usage has a null id, and several such entries can
  // be told apart only by their labels.
  const opened = view.isOpen && report?.users.find((user) => keyOf(user) === view.selectedKey)
  if (report && opened) {
    return <TurnsUserHistory opened={opened} report={report} query={query} onClose={view.close} />
  }
  return (
    <UsageReport
      title="Billable Turns"
      caption="Billable usage by user in this Deployment. Only successful turns count."
      view={view}
      texts={{
        loading: 'Loading billable turns…',
        empty: 'No billable turns have been captured for the selected range.',
        retryName: 'Retry billable turns',
      }}
    >
      {report && [report, ...report.users].some(hasTurns) && <Usage report={report} view={view} />}
    </UsageReport>
  )
}

interface UsageProps {
  report: TurnsReport
  view: UsageView<TurnsReport, TurnsField>
}

/**
 * Tiles and chart count the whole report; only the table goes through pageOfUsers, after sorting,
 * so turning a page leaves the sums alone. The daily average divides by the days of the range, at
 * least 1, so an empty range cannot cause a division by zero.
 */
function Usage({ report, view }: UsageProps) {
  const { range, summary, timezone, users } = report
  // The selection stays with its user, whichever page they are on.
  const selected = users.find((user) => keyOf(user) === view.selectedKey) ?? users[0]
  return (
    <>
      <UsageTiles
        tiles={[
          {
            label: 'Selected range · Billable turns',
            value: formatCount(summary.billable_turns),
            note: `${labelOf(view.query)} · ${timezone}`,
          },
          {
            label: 'Daily average',
            value: averageFormat.format(summary.billable_turns / Math.max(1, countDays(range))),
            note: rangeLabel(range),
          },
          {
            label: 'Users with billable turns',
            value: formatCount(users.filter(isBilledUser).length),
            note: 'Selected range · excludes unattributed usage',
          },
        ]}
      />
      <UsageBarChart
        title="Billable turns over time"
        bars={turnsBars(report)}
        groupBy={view.query.groupBy}
        timezone={timezone}
        unit="billable turns"
      />
      <UserTable
        view={view}
        listed={pageOfUsers(sortTurnsUsers(users, view.sorting), view)}
        caption="Selected range · select a user to view history"
        columns={columnsFor(summary.billable_turns)}
        keyOf={keyOf}
        selectedKey={selected && keyOf(selected)}
        badgeOf={({ user }) =>
          user.is_active ? null : user.id === null ? 'Unattributed' : 'Inactive'
        }
      />
    </>
  )
}

/**
 * Three significant digits keep small averages readable: 20 turns in 7 days give 2.86, and 2 turns
 * give 0.286. Large ones are rounded as well, so 1234 is shown as 1230 with the locale's
 * separators.
 */
const averageFormat = new Intl.NumberFormat(undefined, { maximumSignificantDigits: 3 })

/**
 * Unattributed usage stays in the total and in the table but is not counted as a user; nor is
 * somebody with no turns.
 */
const isBilledUser = ({ user, summary }: TurnsUser) =>
  user.id !== null && summary.billable_turns > 0

/**
 * `all` is the report's total, unattributed turns included, so a share is a part of everything and
 * not of the page. Share has no sortBy, as it would repeat the order of the turns.
 */
const columnsFor = (all: number): UserColumn<TurnsUser, TurnsField>[] => [
  { label: 'User', sortBy: 'name', valueOf: ({ user }) => user.label },
  {
    label: 'Billable turns',
    sortBy: 'billable_turns',
    // Formatted for display only; sortTurnsUsers compares the numbers themselves.
    valueOf: ({ summary }) => formatCount(summary.billable_turns),
  },
  { label: 'Share', valueOf: ({ summary }) => shareOf(summary.billable_turns, all) },
]
