/*
 * Shows a title bar and, beneath it, a search row that is opened by a button in the bar, or stands
 * open for good with `alwaysOpen`. Opening puts the focus into the row's first field, and Escape
 * closes the row and hands the focus back to the button. The children are mounted just while the
 * row shows, so a search text that must outlive closing belongs to the caller.
 */
import { Search } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { classNames } from './classNames'
import { IconButton, type IconButtonProps } from './IconButton'
import './SidebarSearchHeader.css'

export interface SidebarSearchHeaderProps {
  title: string
  hideTitle?: boolean
  /** A filter is set, whether or not the search row is open. */
  active?: boolean
  /** Controls beside the search button. */
  actions?: ReactNode
  /** Stands at the far end of the header. */
  trailing?: ReactNode
  /**
   * Leaves out the button as well, and ignores Escape.
   */
  alwaysOpen?: boolean
  searchButtonVariant?: IconButtonProps['variant']
  /** The search row. */
  children: ReactNode
}

/** The head of a list, with a search row that drops down. */
export function SidebarSearchHeader({
  title,
  hideTitle = false,
  active = false,
  actions,
  trailing,
  alwaysOpen = false,
  searchButtonVariant = 'borderless',
  children,
}: SidebarSearchHeaderProps) {
  const rowId = useId()
  const row = useRef<HTMLDivElement>(null)
  const toggle = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)

  // Waits for the effect because the row is not in the document until the render after the click.
  // With `alwaysOpen` the state stays false, so this takes no focus on mounting.
  useEffect(() => {
    if (isOpen) row.current?.querySelector<HTMLElement>('input, textarea')?.focus()
  }, [isOpen])

  function closeByKey(event: KeyboardEvent) {
    // Something inside the row that has already used Escape keeps the row open.
    if (event.key !== 'Escape' || event.defaultPrevented || alwaysOpen) return
    event.preventDefault()
    setIsOpen(false)
    // The focused field goes away with the row, so the focus needs a place that stays.
    toggle.current?.focus()
  }

  return (
    <div className="sidebar-search-header">
      <div className="sidebar-search-header-bar">
        {hideTitle ? (
          <span className="visually-hidden">{title}</span>
        ) : (
          <h2 className="sidebar-search-header-title">{title}</h2>
        )}
        {!alwaysOpen && (
          <IconButton
            ref={toggle}
            className={classNames(active && 'sidebar-search-header-toggle--active')}
            variant={searchButtonVariant}
            size={28}
            aria-label={`Toggle ${title} search`}
            aria-expanded={isOpen}
            aria-controls={isOpen ? rowId : undefined}
            title={`Search ${title}${active ? ' (filter active)' : ''}`}
            onClick={() => setIsOpen(!isOpen)}
          >
            <Search />
          </IconButton>
        )}
        {actions}
        {trailing && <div className="sidebar-search-header-trailing">{trailing}</div>}
      </div>
      {(alwaysOpen || isOpen) && (
        <div ref={row} id={rowId} className="sidebar-search-header-row" onKeyDown={closeByKey}>
          {children}
        </div>
      )}
    </div>
  )
}
