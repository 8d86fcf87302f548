import type { ReactNode } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import './toolbar.css'

interface DocumentNoticeProps {
  text: string
  /** Until it is answered, something else has to wait. */
  isUrgent?: boolean
  /** The answers to choose from. */
  children: ReactNode
}

/** Asks something above a document. */
export const DocumentNotice = ({ text, isUrgent = false, children }: DocumentNoticeProps) => (
  <div
    className={classNames('document-notice', isUrgent && 'document-notice--urgent')}
    role="alert"
  >
    <span>{text}</span>
    <div>{children}</div>
  </div>
)
