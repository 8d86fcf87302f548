import type { ReactNode } from 'react'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { BackButton } from '@renderer/kit/controls/BackButton'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { Days } from '@renderer/services/loomwell/admin/usageReports'
import { ReportScope } from '../time/TimeControls'

interface UserHistoryProps {
  name: string
  /** What the whole is called: "Ines Carvalho token usage details". */
  label: string
  caption: string
  /** Whether the user is still there. */
  status: string
  report: { range: Days; timezone: string }
  /** Said where the user has used nothing. */
  emptyText: string | null
  onClose(): void
  children: ReactNode
}

/** What one user has used; it stands in the place of the report. */
export function UserHistory(props: UserHistoryProps) {
  const { name, label, caption, status, report, emptyText, onClose, children } = props
  useFocusReturn(() => document.querySelector<HTMLElement>('.usage-table [aria-selected="true"]'))
  return (
    <div role="region" aria-label={label} className="usage-history">
      <SettingsGroup
        isFirst
        title={name}
        caption={caption}
        back={
          <BackButton autoFocus onClick={onClose}>
            All users
          </BackButton>
        }
      >
        <div className="usage-controls">
          <span>{status}</span>
          <ReportScope {...report} />
        </div>
        {children}
        {emptyText && <p className="settings-empty">{emptyText}</p>}
      </SettingsGroup>
    </div>
  )
}
