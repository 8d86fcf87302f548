/*
 * Draws the header with its search button and hands each click to the caller; the shortcut is only
 * announced and shown here, not listened for.
 */
import { Search } from 'lucide-react'
import { isMac } from '@renderer/kit/lib/isMac'
import './WindowTopBar.css'

interface WindowTopBarProps {
  onOpenSearch(): void
}

export const WindowTopBar = ({ onOpenSearch }: WindowTopBarProps) => (
  <header className="window-top-bar">
    <button
      type="button"
      className="window-top-bar-search"
      aria-label="Search"
      aria-keyshortcuts="Meta+K Control+K"
      onClick={onOpenSearch}
    >
      <Search />
      Search
      <kbd aria-hidden="true">{isMac() ? '⌘K' : 'Ctrl K'}</kbd>
    </button>
  </header>
)
