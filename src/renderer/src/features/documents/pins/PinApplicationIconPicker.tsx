/*
 * Shows the sidebar icons in a dialog and reports the chosen one by its id. One icon is in the tab
 * order, and the arrow keys move the focus among the rest without picking anything; a click picks.
 * The grid exists only as a flat list of buttons, so rows and columns are worked out from the
 * index.
 */
import { LayoutDashboard } from 'lucide-react'
import type { KeyboardEvent, RefObject } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import './PinApplicationIconPicker.css'
import { sidebarApplicationIcons } from './sidebarApplicationIcons'

interface PinApplicationIconPickerProps {
  /** Of a page that is on the rail already. */
  current?: string
  onPick(icon: string): void
  onClose(): void
  returnFocusRef?: RefObject<HTMLElement | null>
}

/**
 * Up and Down count on this many icons in a row, so the layout in the stylesheet has to agree with
 * it.
 */
const COLUMNS = 6

/** The icon that an arrow key leads to. */
function iconReachedBy(event: KeyboardEvent, icons: HTMLElement[], from: HTMLElement) {
  // The ninth icon has index 8 and so column 2. Up and Down then choose among the indexes 2, 8, 14
  // and so on, while other keys are judged against the whole list.
  const column = icons.indexOf(from) % COLUMNS
  const isVertical = event.key === 'ArrowUp' || event.key === 'ArrowDown'
  return isVertical
    ? itemReachedBy(
        event,
        icons.filter((_icon, index) => index % COLUMNS === column),
        from,
        'vertical',
      )
    : itemReachedBy(event, icons, from, 'horizontal')
}

/** Asks under which icon a page stands on the rail. */
export function PinApplicationIconPicker({
  current,
  onPick,
  onClose,
  returnFocusRef,
}: PinApplicationIconPickerProps) {
  // Exactly this icon takes the focus on opening and can be reached with Tab. Without a current
  // icon, or with one that is not in the set, the first stands in, so the keyboard still has a way
  // into the list.
  const first =
    sidebarApplicationIcons.find(({ id }) => id === current) ?? sidebarApplicationIcons[0]

  function move(event: KeyboardEvent<HTMLElement>) {
    const icons = Array.from(event.currentTarget.querySelectorAll('button'))
    const from = icons.find((icon) => icon === event.target)
    const next = from && iconReachedBy(event, icons, from)
    // A key that leads nowhere keeps its default effect, so Tab and Enter go on working.
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  return (
    <AppModal
      ariaLabel="Choose sidebar icon"
      title="Add to sidebar"
      icon={<LayoutDashboard />}
      closeOnBackdrop
      onClose={onClose}
      returnFocusRef={returnFocusRef}
    >
      <div className="pin-icons" role="listbox" aria-label="Sidebar icons" onKeyDown={move}>
        {sidebarApplicationIcons.map(({ id, label, icon: Icon }) => (
          <Tooltip key={id} text={label}>
            <button
              type="button"
              role="option"
              aria-label={label}
              aria-selected={id === current}
              tabIndex={id === first?.id ? 0 : -1}
              autoFocus={id === first?.id}
              onClick={() => onPick(id)}
            >
              <Icon />
            </button>
          </Tooltip>
        ))}
      </div>
    </AppModal>
  )
}
