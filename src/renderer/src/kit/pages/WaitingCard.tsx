import { Spinner } from '../controls/Spinner'
import './WaitingCard.css'

/** Stands in for a page that cannot show yet. It appears after a moment, so that a quick answer brings no flicker. */
export function WaitingCard({ children }: { children?: string }) {
  return (
    <div className="waiting-card" role="status">
      <Spinner />
      {children}
    </div>
  )
}
