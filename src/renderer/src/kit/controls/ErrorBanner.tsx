import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import './ErrorBanner.css'
import { useFocusBefore } from './useFocusBefore'

/** Says what went wrong in a panel or a chat; what can be done about it stands beside. */
export const ErrorBanner = ({ message, children }: { message: string; children?: ReactNode }) => (
  <div className="error-banner" role="alert" onFocus={useFocusBefore()}>
    <CircleAlert aria-hidden="true" />
    <span>{message}</span>
    {children}
  </div>
)
