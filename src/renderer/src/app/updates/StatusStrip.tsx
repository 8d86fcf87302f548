import type { ReactNode } from 'react'
import './StatusStrip.css'

interface StatusStripProps {
  /** A failure speaks up; everything else waits for its turn. */
  tone?: 'status' | 'alert'
  icon?: ReactNode
  title?: string
  children: ReactNode
  actions?: ReactNode
}

/** One line under the whole window. It takes its room from the page instead of covering it. */
export function StatusStrip({ tone = 'status', icon, title, children, actions }: StatusStripProps) {
  return (
    <div
      className={`status-strip status-strip--${tone}`}
      role={tone}
      aria-live={tone === 'alert' ? 'assertive' : 'polite'}
    >
      {icon}
      <p>
        {title && <strong>{title}</strong>} {children}
      </p>
      {actions && <div className="status-strip-actions">{actions}</div>}
    </div>
  )
}
