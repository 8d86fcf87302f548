/*
 * Shows a title over a hint: a plain string gets a paragraph, other nodes stay as given.
 */
import type { ReactNode } from 'react'

interface EmptyListProps {
  title: string
  /** What can be done. */
  children: ReactNode
}

export const EmptyList = ({ title, children }: EmptyListProps) => (
  <div className="workflow-list-empty">
    <b>{title}</b>
    {typeof children === 'string' ? <p>{children}</p> : children}
  </div>
)
