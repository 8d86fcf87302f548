import type { ReactNode } from 'react'
import './ListEmpty.css'

interface ListEmptyProps {
  icon: ReactNode
  title: string
  /** Why there is nothing, and what can be done. */
  children: ReactNode
}

/** Stands where the entries of a list would begin. */
export const ListEmpty = ({ icon, title, children }: ListEmptyProps) => (
  <div className="list-empty">
    {icon}
    <h2>{title}</h2>
    {children}
  </div>
)
