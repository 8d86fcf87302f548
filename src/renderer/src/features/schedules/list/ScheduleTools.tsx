/*
 * Draws the button that opens the status filter and the one for a new schedule. Only whether the
 * menu is open is kept here; the chosen statuses belong to the parent. A click on a status passes
 * the next selection to onVisible, and the check marks change once it returns as the visible prop.
 */
import { Check, ListFilter, Plus } from 'lucide-react'
import { useRef, useState } from 'react'
import { FloatingMenu } from '@renderer/kit/controls/FloatingMenu'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { DEFAULT_VISIBLE_STATUSES, SCHEDULE_STATUSES } from './scheduleStatuses'

interface ScheduleToolsProps {
  visible: readonly string[]
  /**
   * Gets the whole new selection, not the one status that was clicked. A status switched on is put
   * at the end, so the order says nothing.
   */
  onVisible(statuses: readonly string[]): void
  onCreate(): void
}

/** Beside the heading of the list. */
export function ScheduleTools({ visible, onVisible, onCreate }: ScheduleToolsProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const isVisible = (status: string) => visible.includes(status)
  // Compares status by status, so order doesn't matter: ['scheduled', 'active'] counts as the
  // default, while ['active'] alone sets the mark on the button.
  const isFiltered = SCHEDULE_STATUSES.some(
    ({ value }) => isVisible(value) !== DEFAULT_VISIBLE_STATUSES.includes(value),
  )
  return (
    <>
      <IconButton
        ref={button}
        variant="borderless"
        size="sm"
        className="schedule-filter-button"
        aria-label="Filter schedules"
        title="Filter schedules"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <ListFilter />
        {isFiltered && <i />}
      </IconButton>
      {isOpen && (
        <FloatingMenu
          label="Show schedules that are"
          anchorRef={button}
          onClose={() => setIsOpen(false)}
        >
          {SCHEDULE_STATUSES.map(({ value, label }) => (
            <button
              key={value}
              type="button"
              role="menuitemcheckbox"
              className="floating-menu-item schedule-filter-item"
              aria-checked={isVisible(value)}
              tabIndex={-1}
              onClick={() =>
                onVisible(
                  isVisible(value)
                    ? visible.filter((status) => status !== value)
                    : [...visible, value],
                )
              }
            >
              <Check />
              {label}
            </button>
          ))}
        </FloatingMenu>
      )}
      <IconButton
        variant="borderless"
        size="sm"
        aria-label="New schedule"
        title="New schedule"
        onClick={onCreate}
      >
        <Plus />
      </IconButton>
    </>
  )
}
