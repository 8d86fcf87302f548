import { CircleAlert } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import './ErrorBanner.css'
import { recoverFocus } from './recoverFocus'

/** Says what went wrong in a panel or a chat; what can be done about it stands beside. */
export function ErrorBanner({ message, children }: { message: string; children?: ReactNode }) {
  /** What had the keyboard before a button here, which goes with the failure. */
  const before = useRef<Element>(null)
  useEffect(() => () => recoverFocus(before.current), [])
  return (
    <div
      className="error-banner"
      role="alert"
      onFocus={({ relatedTarget }) => (before.current = relatedTarget)}
    >
      <CircleAlert aria-hidden="true" />
      <span>{message}</span>
      {children}
    </div>
  )
}
