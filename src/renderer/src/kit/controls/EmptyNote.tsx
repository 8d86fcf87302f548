import type { ReactNode } from 'react'
import './EmptyNote.css'

interface EmptyNoteProps {
  icon: ReactNode
  title: ReactNode
  role?: 'alert'
  /** Why there is nothing, and what can be done. */
  children: ReactNode
}

/** Stands in the middle of a place that has nothing to show. */
export const EmptyNote = ({ icon, title, role, children }: EmptyNoteProps) => (
  <div className="empty-note" role={role}>
    {icon}
    {title}
    {children}
  </div>
)
