import type { ComponentProps, ReactNode } from 'react'
import { AppLogo } from '../controls/AppLogo'
import { classNames } from '../controls/classNames'
import { StatusPill, type StatusPillProps } from '../controls/StatusPill'
import { Tooltip } from '../controls/Tooltip'
import './AppRow.css'

interface AppRowProps extends ComponentProps<'li'> {
  label: string
  /** Whose logo it has; without one it shows the first letter of its name, or this one. */
  logoKey?: string | null
  letter?: string
  status?: ReactNode
  description?: ReactNode
  /** Buttons and switches; bins come last. */
  actions?: ReactNode
  /** What has opened under the row. */
  below?: ReactNode
}

/** An application in a list: what it is, how it is, and what can be done with it. */
export function AppRow({
  label,
  logoKey,
  letter = label,
  status,
  description,
  actions,
  below,
  className,
  children,
  ...attributes
}: AppRowProps) {
  return (
    <li {...attributes} className={classNames('managed-app-card', className)}>
      <AppLogo appKey={logoKey} label={letter} />
      <div>
        <div className="managed-app-title">
          <h3>{label}</h3>
          {status}
        </div>
        {description && <p>{description}</p>}
        {children}
      </div>
      {actions && (
        <div className="managed-app-actions" role="group" aria-label={label}>
          {actions}
        </div>
      )}
      {below && <div className="managed-app-below">{below}</div>}
    </li>
  )
}

interface AppStatusProps extends Pick<StatusPillProps, 'tone' | 'children'> {
  /** Says more, to the pointer and to the keyboard. */
  detail: string
}

export const AppStatus = ({ detail, ...status }: AppStatusProps) => (
  <Tooltip text={detail}>
    <StatusPill {...status} tabIndex={0} />
  </Tooltip>
)
