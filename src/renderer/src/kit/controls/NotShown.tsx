import { EyeOff } from 'lucide-react'
import { Button } from './Button'
import { classNames } from './classNames'
import './NotShown.css'

export interface NotShownProps {
  /** What would stand here, such as "This picture". */
  what: string
  /** Stands in the middle of a place that has nothing else to show. */
  isAlone?: boolean
  onSave(): void
}

/** The line in place of what would keep the window busy for ever. People can still have it as a file. */
export const NotShown = ({ what, isAlone, onSave }: NotShownProps) => (
  <span className={classNames('not-shown', isAlone && 'not-shown--alone')} role="status">
    <EyeOff aria-hidden="true" />
    <span>{what} is too complex to show.</span>
    <Button onClick={onSave}>Save file</Button>
  </span>
)
