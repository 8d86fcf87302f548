/*
 * Puts the actions for one project behind an ellipsis button whose label carries the project's
 * name. It keeps no state and changes nothing itself: each item hands over to a callback, and the
 * owner opens the matching form or dialog.
 */
import { Ellipsis, NotebookText, Pencil, Trash2 } from 'lucide-react'
import { FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { MenuButton } from '@renderer/kit/controls/MenuButton'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import './SidebarMenu.css'

interface ProjectMenuProps {
  project: ChatProject
  /**
   * Goes to the button as a whole, not to single items.
   */
  waiting: boolean
  onRename(): void
  onEditInstructions(): void
  /**
   * Only asks for the deletion; ProjectGroup answers it with a confirmation dialog.
   */
  onDelete(): void
}

export const ProjectMenu = ({
  project,
  waiting,
  onRename,
  onEditInstructions,
  onDelete,
}: ProjectMenuProps) => (
  <MenuButton
    label={`Actions for ${project.name}`}
    icon={<Ellipsis />}
    size="xs"
    menuClassName="sidebar-menu sidebar-menu--project"
    waiting={waiting}
  >
    <FloatingMenuItem icon={<Pencil />} onSelect={onRename}>
      Rename
    </FloatingMenuItem>
    <FloatingMenuItem icon={<NotebookText />} onSelect={onEditInstructions}>
      Project instructions
    </FloatingMenuItem>
    <FloatingMenuItem icon={<Trash2 />} danger onSelect={onDelete}>
      Delete
    </FloatingMenuItem>
  </MenuButton>
)
