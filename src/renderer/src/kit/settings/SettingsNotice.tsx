import { CircleAlert, CircleCheck } from 'lucide-react'
import { classNames } from '@renderer/kit/controls/classNames'

export interface Notice {
  kind: 'success' | 'error'
  message: string
}

/** The outcome of the last action: always in the same place, whatever has been scrolled. */
export const SettingsNotice = ({ notice }: { notice: Notice | null }) => (
  <div className="settings-notice-place" role="status">
    {notice && (
      <p className={classNames('settings-notice', `settings-notice--${notice.kind}`)}>
        {notice.kind === 'error' ? <CircleAlert /> : <CircleCheck />}
        {notice.message}
      </p>
    )}
  </div>
)
