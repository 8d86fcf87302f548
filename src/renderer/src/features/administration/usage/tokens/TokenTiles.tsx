/*
 * Turns one set of token counts into labelled tiles, formatted for the reader's locale. The panel
 * passes the sum of the report and the history passes that of one user, so both show the same
 * figures.
 */
import type { TokenCounts } from '@renderer/services/loomwell/admin/usageReports'
import { formatCount } from '../dates'
import { UsageTiles } from '../report/UsageTiles'

export const TokenTiles = ({ counts }: { counts: TokenCounts }) => (
  <UsageTiles
    tiles={[
      { label: 'Total tokens', value: formatCount(counts.combined_tokens) },
      { label: 'Reported', value: formatCount(counts.reported_tokens) },
      { label: 'Input', value: formatCount(counts.input_tokens) },
      { label: 'Output', value: formatCount(counts.output_tokens) },
      { label: 'Cached input', value: formatCount(counts.cached_input_tokens) },
      { label: 'Invocations', value: formatCount(counts.invocations) },
    ]}
  />
)
