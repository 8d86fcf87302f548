import type { ReactNode } from 'react'
import { classNames } from './classNames'
import './ListItemCard.css'

export interface ListItemCardProps {
  selected?: boolean
  onSelect?: () => void
  tooltip?: string
  ariaLabel?: string
  ariaPressed?: boolean
  /** A control at the end of the card, shown while the pointer or the focus is on it. */
  action?: ReactNode
  className?: string
  children: ReactNode
}

/** One entry of the list beside a page. */
export function ListItemCard({
  selected = false,
  onSelect,
  tooltip,
  ariaLabel,
  ariaPressed,
  action,
  className,
  children,
}: ListItemCardProps) {
  return (
    <div
      className={classNames('list-item-card', selected && 'list-item-card--selected', className)}
    >
      <button
        type="button"
        data-list-entry=""
        className="list-item-card-button"
        title={tooltip}
        aria-label={ariaLabel}
        aria-pressed={ariaPressed}
        aria-current={selected || undefined}
        onClick={onSelect}
      >
        {children}
      </button>
      {action && <div className="list-item-card-action">{action}</div>}
    </div>
  )
}
