import type { ReactNode } from 'react'
import './PeoplePicker.css'

interface PersonRowProps {
  label: string
  isOwn?: boolean
  /** What the person may do, and the button that takes it away. */
  children: ReactNode
}

/** Somebody in a list of those who have access. */
export const PersonRow = ({ label, isOwn, children }: PersonRowProps) => (
  <li className="people-row">
    <span className="people-name" title={label}>
      {label}
    </span>
    {isOwn && <span className="people-own">you</span>}
    {children}
  </li>
)
