import type { ReactNode } from 'react'
import './StatusPill.css'

export interface StatusPillProps {
  /** "off": no more. */
  tone?: 'good' | 'warn' | 'neutral' | 'off'
  children: ReactNode
}

export function StatusPill({ tone = 'neutral', children }: StatusPillProps) {
  return <span className={`status-pill status-pill--${tone}`}>{children}</span>
}
