/*
 * Shows the chosen time range on a button and offers the others in a menu anchored to it. The
 * button and the checked item both read the query, so the component stores nothing but whether the
 * menu is open, and a choice shows once the parent passes the new query.
 */
import { Check, ChevronDown, ChevronUp } from 'lucide-react'
import { type RefObject, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FloatingMenu, FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import type { UsageQuery } from '@renderer/services/loomwell/admin/usageReports'
import { labelOf, queryFor, TIME_RANGES } from './timeRanges'

interface TimeRangeButtonProps {
  ref: RefObject<HTMLButtonElement | null>
  query: UsageQuery
  /** Null: the person wants to choose the days. */
  onChoose(preset: UsageQuery | null): void
}

/**
 * "Custom" is handed on as null because it is no complete query: it still lacks its dates. The ref
 * comes from the parent, which uses it to return the focus, and it anchors the menu here.
 */
export function TimeRangeButton({ ref, query, onChoose }: TimeRangeButtonProps) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button
        ref={ref}
        className="usage-time"
        aria-label={`Time: ${labelOf(query)}`}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        onKeyDown={(event) => {
          // Up and Down open a closed menu, and preventDefault keeps the page from scrolling
          // along. With the menu open the button leaves the keys alone.
          if (isOpen || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return
          event.preventDefault()
          setIsOpen(true)
        }}
      >
        <span>Time</span>
        {labelOf(query)}
        {isOpen ? <ChevronUp /> : <ChevronDown />}
      </Button>
      {isOpen && (
        <FloatingMenu
          label="Time range"
          anchorRef={ref}
          placement="under"
          onClose={() => setIsOpen(false)}
        >
          {TIME_RANGES.map(({ value, label }) => (
            <FloatingMenuItem
              key={value}
              role="menuitemradio"
              aria-checked={value === query.timeRange}
              className="usage-time-range"
              onSelect={() => onChoose(value === 'custom' ? null : queryFor(value))}
            >
              {label}
              <Check />
            </FloatingMenuItem>
          ))}
        </FloatingMenu>
      )}
    </>
  )
}
