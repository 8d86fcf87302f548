import { CircleAlert, Clock } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import './ApprovalAlert.css'

interface ApprovalAlertProps {
  /** A decision that did not arrive, as opposed to one that cannot be made. */
  hasFailed?: boolean
  /** It may be gone in a moment, and is shown only if it is not. */
  isBrief?: boolean
  children: ReactNode
}

export const ApprovalAlert = ({ hasFailed, isBrief, children }: ApprovalAlertProps) => (
  <p
    role="alert"
    className={classNames(
      'approval-alert',
      hasFailed && 'approval-alert--failed',
      isBrief && 'approval-alert--brief',
    )}
  >
    {hasFailed ? <CircleAlert aria-hidden="true" /> : <Clock aria-hidden="true" />}
    <span>{children}</span>
  </p>
)
