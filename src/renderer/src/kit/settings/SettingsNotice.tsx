import { CircleAlert, CircleCheck } from 'lucide-react'
import { classNames } from '@renderer/kit/controls/classNames'
import { Spinner } from '@renderer/kit/controls/Spinner'

export interface Notice {
  /** "progress": it goes on elsewhere, for instance in the browser. */
  kind: 'success' | 'error' | 'progress'
  message: string
}

const ICONS = { success: <CircleCheck />, error: <CircleAlert />, progress: <Spinner /> }

/** The outcome of the last action: always in the same place, whatever has been scrolled. */
export const SettingsNotice = ({ notice }: { notice: Notice | null }) => (
  <div className="settings-notice-place" role="status">
    {notice && (
      <p className={classNames('settings-notice', `settings-notice--${notice.kind}`)}>
        {ICONS[notice.kind]}
        {notice.message}
      </p>
    )}
  </div>
)
