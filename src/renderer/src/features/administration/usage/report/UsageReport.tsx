import type { ReactNode } from 'react'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { formatLoomwellError, isNotOffered } from '@renderer/services/loomwell/transport'
import { type ReportTime, TimeControls } from '../time/TimeControls'
import type { ReportView } from './useUsageView'

interface UsageReportProps {
  title: string
  caption: string
  view: ReportView<ReportTime>
  texts: { loading: string; empty: string; retryName?: string }
  /** Said of the days, before the figures. */
  remark?: ReactNode
  /** The figures; null for a report that has none. */
  children: ReactNode
}

/** A report on usage below the choice of its days, or why there is none. */
export function UsageReport({ title, caption, view, texts, remark, children }: UsageReportProps) {
  const { query, report, error } = view
  return (
    <SettingsGroup isFirst title={title} caption={caption}>
      <TimeControls {...{ query, report }} onAsk={view.ask} onClear={view.clear} />
      {remark && <p className="usage-remark">{remark}</p>}
      <ListRest
        isLoading={view.loading}
        isAnswered={report !== null}
        hasItems={Boolean(children)}
        error={error && failureOf(error)}
        texts={texts}
        onRetry={() => void view.refresh()}
      />
      {children}
    </SettingsGroup>
  )
}

const failureOf = (error: Error) =>
  isNotOffered(error)
    ? 'Date-range usage reports are not available on this Hollin version. Update Hollin to use these reports.'
    : formatLoomwellError(error)
