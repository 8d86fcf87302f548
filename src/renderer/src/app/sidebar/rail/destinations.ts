import {
  BookOpen,
  Bot,
  Calendar,
  CalendarClock,
  Folder,
  Inbox,
  MessageCircle,
  Mic,
  Workflow,
  type LucideIcon,
} from 'lucide-react'
import type { SidebarPage } from '../sidebarPage'

export type DestinationId = SidebarPage | 'blueprints'

export interface Destination {
  id: DestinationId
  label: string
  icon: LucideIcon
}

/** Where the rail leads to, in the order of the rail and of its menu. */
export const DESTINATIONS: readonly Destination[] = [
  { id: 'inbox', label: 'Inbox', icon: Inbox },
  { id: 'chat', label: 'Chats', icon: MessageCircle },
  { id: 'files', label: 'Spaces', icon: Folder },
  { id: 'calendar', label: 'Calendar', icon: Calendar },
  { id: 'recordings', label: 'Recordings', icon: Mic },
  { id: 'agents', label: 'Sub-agents', icon: Bot },
  { id: 'schedules', label: 'Schedules', icon: CalendarClock },
  { id: 'workflows', label: 'Workflows', icon: Workflow },
  { id: 'blueprints', label: 'Blueprints', icon: BookOpen },
]

export function destinationName({ id, label }: Destination, unreadCount: number): string {
  if (id === 'inbox') return unreadCount > 0 ? `Inbox, ${unreadCount} unread` : 'Inbox'
  return id === 'blueprints' ? 'Open Blueprint library' : `Show ${label.toLowerCase()}`
}
