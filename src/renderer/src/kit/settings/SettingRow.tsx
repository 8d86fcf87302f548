import type { ReactNode } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'

interface SettingRowProps {
  label: ReactNode
  /** The id of the control that the label names. */
  htmlFor?: string
  tag?: string
  help?: ReactNode
  /** Gives the control the width of a field. */
  hasField?: boolean
  /** The control. */
  children?: ReactNode
}

/** One setting: what it is on the left, its control on the right. */
export const SettingRow = ({
  label,
  htmlFor,
  tag,
  help,
  hasField = false,
  children,
}: SettingRowProps) => (
  <div className={classNames('setting-row', hasField && 'setting-row--field')}>
    <div>
      <div className="setting-row-title">
        {htmlFor ? <label htmlFor={htmlFor}>{label}</label> : <b>{label}</b>}
        {tag && <span className="settings-tag">{tag}</span>}
      </div>
      {help && <p>{help}</p>}
    </div>
    <div className="setting-row-control">{children}</div>
  </div>
)
