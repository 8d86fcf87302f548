/*
 * Shows the token report of a deployment, or the history of one user in its place. useUsageView
 * supplies the report and the state around it; from these the panel either finds the opened user
 * or renders the tiles, chart and table. Figures appear only if some user has tokens or
 * invocations; otherwise UsageReport gets no children and says why. The state lives in the panel,
 * so page, search and sorting are still there when a history closes.
 */
import {
  createUsageReports,
  type TokenCounts,
  type TokenReport,
  type TokenUser,
} from '@renderer/services/loomwell/admin/usageReports'
import { useClient } from '../../useClient'
import { UsageBarChart } from '../chart/UsageBarChart'
import { formatCount, momentLabel } from '../dates'
import { UsageReport } from '../report/UsageReport'
import { type UsageView, useUsageView } from '../report/useUsageView'
import { pageOfUsers, shareOf } from '../users/userList'
import { type UserColumn, UserTable } from '../users/UserTable'
import { TokenTiles } from './TokenTiles'
import { hasTokens, sortTokenUsers, sumOfTokens, type TokenField } from './tokenUsers'
import { TokenUserHistory } from './TokenUserHistory'

/** What everybody used of the AI models. */
export function TokenUsagePanel() {
  const { getTokenUsage } = useClient(createUsageReports)
  const view = useUsageView<TokenReport, TokenField>(getTokenUsage, 'combined_tokens')
  const { query, report } = view
  // The user is looked up in the current report by id, so the history shows the figures of that
  // report. If the report lacks them, the list is shown although isOpen is still true.
  const opened = view.isOpen && report?.users.find(({ user }) => user.id === view.selectedKey)
  if (report && opened) {
    return <TokenUserHistory opened={opened} report={report} query={query} onClose={view.close} />
  }

  // Read through optional steps, since there may be no report or no coverage yet; without a start
  // of capture the remark is left out.
  const captured = report?.coverage?.capture_started_at
  return (
    <UsageReport
      title="Token Usage"
      caption="Per-user model usage for this Deployment."
      view={view}
      texts={{
        loading: 'Loading token usage…',
        empty: 'No token usage has been captured for the selected range.',
      }}
      remark={
        captured &&
        `Usage capture began ${momentLabel(captured, report.timezone)}. Earlier dates may be incomplete.`
      }
    >
      {report?.users.some(hasTokens) && <Usage report={report} view={view} />}
    </UsageReport>
  )
}

interface UsageProps {
  report: TokenReport
  view: UsageView<TokenReport, TokenField>
}

function Usage({ report, view }: UsageProps) {
  // Sorting comes before paging, so a page is a slice of the whole sorted list and not a page
  // sorted by itself. Tiles and chart use the full report, so they stay the same whichever page is
  // shown.
  const listed = pageOfUsers(sortTokenUsers(report.users, view.sorting), view)
  // Somebody on the page is always selected.
  const selected = listed.users.find(({ user }) => user.id === view.selectedKey) ?? listed.users[0]
  return (
    <>
      <TokenTiles counts={report.summary} />
      <UsageBarChart
        title="Token usage over time"
        bars={sumOfTokens(report)}
        groupBy={view.query.groupBy}
        timezone={report.timezone}
        unit="tokens"
      />
      <UserTable
        view={view}
        listed={listed}
        caption="Select a user to view their usage history"
        columns={columnsFor(report.summary)}
        keyOf={({ user }) => user.id}
        selectedKey={selected?.user.id}
        badgeOf={({ user }) => (user.is_active ? null : 'Inactive')}
      />
    </>
  )
}

/**
 * Takes a field and gives back the function that a column calls for its cells. The text is for
 * display only; sortTokenUsers compares the raw numbers.
 */
const countOf = (field: keyof TokenCounts) => (user: TokenUser) => formatCount(user.summary[field])

/**
 * Cached input, invocations and share have no sortBy: the first two are not part of TokenField,
 * and the share would give the same order as the total.
 */
const columnsFor = (all: TokenCounts): UserColumn<TokenUser, TokenField>[] => [
  { label: 'Name', sortBy: 'name', valueOf: ({ user }) => user.label },
  { label: 'Total tokens', sortBy: 'combined_tokens', valueOf: countOf('combined_tokens') },
  { label: 'Reported', sortBy: 'reported_tokens', valueOf: countOf('reported_tokens') },
  { label: 'Input', sortBy: 'input_tokens', valueOf: countOf('input_tokens') },
  { label: 'Output', sortBy: 'output_tokens', valueOf: countOf('output_tokens') },
  { label: 'Cached input', valueOf: countOf('cached_input_tokens') },
  { label: 'Invocations', valueOf: countOf('invocations') },
  {
    label: 'Share',
    // Measured against the sum of the whole report, not that of the page.
    valueOf: ({ summary }) => shareOf(summary.combined_tokens, all.combined_tokens),
  },
]
