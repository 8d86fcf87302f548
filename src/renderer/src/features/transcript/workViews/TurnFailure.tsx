import { CircleAlert } from 'lucide-react'
import './TurnFailure.css'

/** Why a turn could not finish. */
export const TurnFailure = ({ message }: { message: string }) => (
  <p className="turn-failure">
    <CircleAlert aria-hidden="true" />
    {message}
  </p>
)
