/*
 * Shows the usage of one user from the report that is already loaded, so opening it asks for
 * nothing new. The user's summary fills the tiles, while their periods fill both the chart and the
 * table, which therefore cover the same stretches of time. UserHistory supplies the frame, the way
 * back and the scope line.
 */
import type {
  TokenReport,
  TokenUser,
  UsageQuery,
} from '@renderer/services/loomwell/admin/usageReports'
import { UsageBarChart } from '../chart/UsageBarChart'
import { UserHistory } from '../report/UserHistory'
import { PeriodTable } from '../users/PeriodTable'
import { TokenTiles } from './TokenTiles'
import { hasTokens, tokenBars } from './tokenUsers'

interface TokenUserHistoryProps {
  opened: TokenUser
  report: TokenReport
  query: UsageQuery
  onClose(): void
}

/** What one user took of the AI models. */
export function TokenUserHistory({ opened, report, query, onClose }: TokenUserHistoryProps) {
  // The emptiness text depends on the periods, not on the summary, and a period with invocations
  // but no tokens counts as usage. The text joins the tiles, chart and table and does not replace
  // them. The time zone comes from the report, the grouping from the query.
  const { user, summary, periods } = opened
  return (
    <UserHistory
      name={user.label}
      label={`${user.label} token usage details`}
      caption="Detailed model usage for this user."
      status={user.is_active ? 'Active user' : 'Inactive user — historical usage retained'}
      report={report}
      emptyText={
        hasTokens(opened) ? null : 'This user has no captured usage in the selected range.'
      }
      onClose={onClose}
    >
      <TokenTiles counts={summary} />
      <UsageBarChart
        title="Token usage over time"
        bars={tokenBars(opened)}
        groupBy={query.groupBy}
        timezone={report.timezone}
        unit="tokens"
      />
      <PeriodTable
        periods={periods}
        liveMark="Live"
        columns={[
          { label: 'Reported', countOf: ({ reported_tokens }) => reported_tokens },
          { label: 'Total tokens', countOf: ({ combined_tokens }) => combined_tokens },
          { label: 'Input', countOf: ({ input_tokens }) => input_tokens },
          { label: 'Output', countOf: ({ output_tokens }) => output_tokens },
          { label: 'Invocations', countOf: ({ invocations }) => invocations },
        ]}
      />
    </UserHistory>
  )
}
