import { BookOpen } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'
import { PAGES } from '../../pages'

export type Destination = Pick<WorkspacePage, 'path' | 'label' | 'icon' | 'rail'>

/** Opens over the page, and stands at no address. */
export const BLUEPRINTS: Destination = {
  path: 'blueprints',
  label: 'Blueprints',
  icon: BookOpen,
  rail: 'when-pinned',
}

/** Where the rail leads to, in the order of the rail and of its menu. */
export const DESTINATIONS: readonly Destination[] = [
  ...PAGES.filter(({ rail }) => rail !== undefined),
  BLUEPRINTS,
]

export function destinationName(destination: Destination, unreadCount: number): string {
  if (destination === BLUEPRINTS) return 'Open Blueprint library'
  if (destination.path !== 'inbox') return `Show ${destination.label.toLowerCase()}`
  return unreadCount > 0 ? `Inbox, ${unreadCount} unread` : 'Inbox'
}
