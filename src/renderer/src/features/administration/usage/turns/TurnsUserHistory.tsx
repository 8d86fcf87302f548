/*
 * Shows the billable turns of one entry of the report already loaded, without a request of its
 * own. The summary gives the single tile, and the periods give both the chart and the table, so
 * these two agree. UserHistory frames it all and shows the report's range and time zone.
 */
import type {
  TurnsReport,
  TurnsUser,
  UsageQuery,
} from '@renderer/services/loomwell/admin/usageReports'
import { UsageBarChart } from '../chart/UsageBarChart'
import { formatCount } from '../dates'
import { UsageTiles } from '../report/UsageTiles'
import { UserHistory } from '../report/UserHistory'
import { PeriodTable } from '../users/PeriodTable'
import { hasTurns, turnsBars } from './turnsUsers'

interface TurnsUserHistoryProps {
  opened: TurnsUser
  report: TurnsReport
  query: UsageQuery
  onClose(): void
}

/** The billable turns of one user, or of somebody whom nobody can name any more. */
export function TurnsUserHistory({ opened, report, query, onClose }: TurnsUserHistoryProps) {
  // The label is present even for unattributed usage, so it can serve as the title. hasTurns looks
  // at the summary and the periods, and the empty text appears only when neither has a turn.
  const { user, summary, periods } = opened
  return (
    <UserHistory
      name={user.label}
      label={`${user.label} billable turns details`}
      caption="Successful Agentic Turns. Failed, stopped, and no-result turns are not billable."
      status={statusOf(user)}
      report={report}
      emptyText={
        hasTurns(opened) ? null : 'This user has no captured billable turns in the selected range.'
      }
      onClose={onClose}
    >
      <UsageTiles
        tiles={[
          {
            label: 'Selected range · Billable turns',
            value: formatCount(summary.billable_turns),
          },
        ]}
      />
      <UsageBarChart
        title="Billable turns over time"
        bars={turnsBars(opened)}
        groupBy={query.groupBy}
        timezone={report.timezone}
        unit="billable turns"
      />
      <PeriodTable
        periods={periods}
        liveMark="Current"
        columns={[{ label: 'Billable turns', countOf: ({ billable_turns }) => billable_turns }]}
      />
    </UserHistory>
  )
}

/**
 * The null id is tested first: such an entry belongs to no known account, so is_active must not
 * decide its wording.
 */
function statusOf({ id, is_active }: TurnsUser['user']) {
  if (id === null) return 'Deleted or unattributed — historical usage retained'
  return is_active ? 'Active user' : 'Inactive user — historical usage retained'
}
