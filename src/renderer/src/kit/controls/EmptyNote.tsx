import type { ReactNode } from 'react'
import { classNames } from './classNames'
import './EmptyNote.css'

interface EmptyNoteProps {
  icon?: ReactNode
  title: ReactNode
  role?: 'alert'
  /** Stands where the entries of a list would begin, in place of the middle. */
  isInList?: boolean
  /** Why there is nothing, and what can be done. */
  children: ReactNode
}

/** Stands in a place that has nothing to show. */
export const EmptyNote = ({ icon, title, role, isInList, children }: EmptyNoteProps) => (
  <div className={classNames('empty-note', isInList && 'empty-note--list')} role={role}>
    {icon}
    {title}
    {children}
  </div>
)
