/*
 * Renders the actions menu of one conversation and passes each choice to a callback of its owner.
 * It keeps no state: the props decide which items appear and which are disabled.
 */
import { AppWindow, Ellipsis, Pencil, Trash2 } from 'lucide-react'
import {
  FloatingMenuItem,
  FloatingMenuLabel,
  FloatingMenuSeparator,
} from '@renderer/kit/controls/FloatingMenu'
import { MenuButton } from '@renderer/kit/controls/MenuButton'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import './SidebarMenu.css'

interface ConversationMenuProps {
  title: string
  /** Null outside every project. */
  projectId: string | null
  /**
   * Each becomes a target in the menu, in the order given.
   */
  projects: readonly ChatProject[]
  /** The deployment does not know the chat yet, so it can only be thrown away. */
  isUnsaved: boolean
  waiting: boolean
  /** Absent where a chat has no window of its own. */
  onOpenWindow?(): void
  onRename(): void
  /** Null moves it out of every project. */
  onMove(projectId: string | null): void
  onDelete(): void
}

export function ConversationMenu({
  title,
  projectId,
  projects,
  isUnsaved,
  waiting,
  onOpenWindow,
  onRename,
  onMove,
  onDelete,
}: ConversationMenuProps) {
  // Either false or the reason for the disabled items. Among the move targets it comes before 'The
  // chat is already here.', so an unsaved chat gives this reason for its current project too.
  // Delete does not use it and stays available.
  const unsaved = isUnsaved && 'Send the first message first.'
  // 'General' has the id null, the same value `projectId` has outside every project. One
  // comparison therefore finds the current place, and choosing it calls `onMove(null)`.
  const targets = [{ id: null, name: 'General' }, ...projects]
  return (
    <MenuButton
      label={`Actions for ${title}`}
      icon={<Ellipsis />}
      size="xs"
      menuClassName="sidebar-menu sidebar-menu--conversation"
      waiting={waiting}
    >
      {onOpenWindow && (
        <FloatingMenuItem icon={<AppWindow />} disabled={unsaved} onSelect={onOpenWindow}>
          Open in a window
        </FloatingMenuItem>
      )}
      <FloatingMenuItem icon={<Pencil />} disabled={unsaved} onSelect={onRename}>
        Rename
      </FloatingMenuItem>
      <FloatingMenuSeparator />
      <FloatingMenuLabel>Move to project</FloatingMenuLabel>
      {targets.map(({ id, name }) => (
        <FloatingMenuItem
          key={id ?? ''}
          title={name}
          disabled={unsaved || (id === projectId && 'The chat is already here.')}
          onSelect={() => onMove(id)}
        >
          {name}
        </FloatingMenuItem>
      ))}
      <FloatingMenuSeparator />
      <FloatingMenuItem icon={<Trash2 />} danger onSelect={onDelete}>
        Delete
      </FloatingMenuItem>
    </MenuButton>
  )
}
