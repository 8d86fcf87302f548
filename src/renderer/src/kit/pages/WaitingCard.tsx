import { Spinner } from '../controls/Spinner'
import './WaitingCard.css'

interface WaitingCardProps {
  children?: string
  /** Why it takes longer. */
  reason?: string
}

/** Stands in for a page that cannot show yet. It appears after a moment, so that a quick answer brings no flicker. */
export function WaitingCard({ children, reason }: WaitingCardProps) {
  return (
    <div className="waiting-card" role="status">
      <Spinner />
      {children ?? <span className="visually-hidden">Loading…</span>}
      {reason && <span>{reason}</span>}
    </div>
  )
}
