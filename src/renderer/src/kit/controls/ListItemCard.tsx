import type { ReactNode } from 'react'
import { classNames } from './classNames'
import './ListItemCard.css'

export interface ListItemCardProps {
  /** Whether it is the one shown beside the list; absent where nothing is. */
  selected?: boolean
  onSelect?: () => void
  tooltip?: string
  ariaLabel?: string
  /** A control at the end of the card, shown while the pointer or the focus is on it. */
  action?: ReactNode
  className?: string
  children: ReactNode
}

/** One entry of the list beside a page. */
export function ListItemCard({
  selected,
  onSelect,
  tooltip,
  ariaLabel,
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
        // Says so at once when it is pressed, which `aria-current` doesn't everywhere.
        aria-pressed={selected}
        aria-current={selected || undefined}
        onClick={onSelect}
      >
        {children}
      </button>
      {action && <div className="list-item-card-action">{action}</div>}
    </div>
  )
}
