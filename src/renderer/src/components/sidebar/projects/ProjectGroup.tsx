/*
 * Draws one group of the list as a list item, with its header above and its chats below while it
 * is expanded. It keeps no state: expansion, the active mark and the form come in as props, and
 * clicks go back out through callbacks. A form takes the place of the whole header, so toggle,
 * menu and new chat button are gone while a name is being changed, though the chats stay visible
 * if the group is expanded.
 */
import { Folder, FolderOpen, NotebookText, Plus } from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import { classNames } from '@renderer/components/common/classNames'
import { IconButton } from '@renderer/components/common/IconButton'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import { ProjectMenu } from '../menus/ProjectMenu'
import type { ConversationGroup } from './conversationGroups'
import './ProjectGroup.css'
import { useFocusAfterForm } from './useFocusAfterForm'

interface ProjectGroupProps {
  group: ConversationGroup
  /** New chats go there. */
  isActive: boolean
  isExpanded: boolean
  /** No chat or project can begin for the moment. */
  cannotBegin: boolean
  onToggle(): void
  onNewChat(): void
  onRename(project: ChatProject): void
  onEditInstructions(project: ChatProject): void
  onDelete(project: ChatProject): void
  /** Stands in place of the name while it is changed. */
  form: ReactNode
  /** The chats of the group. */
  children: ReactNode
}

export function ProjectGroup({ group, isExpanded, form, children, ...props }: ProjectGroupProps) {
  // Called here and not in GroupHeader because the header unmounts while the form is shown, and
  // the hook has to see the form both come and go. Boolean() is needed since form is any
  // ReactNode; the caller passes false when nothing is renamed.
  const toggle = useFocusAfterForm(Boolean(form))
  return (
    <li className="project-group">
      {form || <GroupHeader toggle={toggle} group={group} isExpanded={isExpanded} {...props} />}
      {isExpanded && children}
    </li>
  )
}

/**
 * A group without a project gets no menu, so it can be neither renamed nor deleted here, but it
 * still offers the toggle and a new chat.
 */
function GroupHeader({
  toggle,
  group: { name, project },
  isActive,
  isExpanded,
  cannotBegin,
  onToggle,
  onNewChat,
  onRename,
  onEditInstructions,
  onDelete,
}: Omit<ProjectGroupProps, 'form' | 'children'> & { toggle: Ref<HTMLButtonElement> }) {
  // The button shows only an icon, so this text serves as both its accessible name and its
  // tooltip; a group named Hiring gives "New chat in Hiring".
  const newChat = `New chat in ${name}`
  return (
    <div className={classNames('project-header', isActive && 'project-header--active')}>
      <button
        ref={toggle}
        type="button"
        className="project-toggle"
        aria-expanded={isExpanded}
        aria-current={isActive || undefined}
        title={name}
        onClick={onToggle}
      >
        {isExpanded ? <FolderOpen /> : <Folder />}
        <span className="project-name">{name}</span>
        {project?.instructions && (
          <span
            className="project-instructions-mark"
            role="img"
            aria-label="Has project instructions"
            title="Has project instructions"
          >
            <NotebookText />
          </span>
        )}
      </button>
      {project && (
        <ProjectMenu
          project={project}
          disabled={cannotBegin}
          onRename={() => onRename(project)}
          onEditInstructions={() => onEditInstructions(project)}
          onDelete={() => onDelete(project)}
        />
      )}
      <IconButton
        variant="borderless"
        size="xs"
        aria-label={newChat}
        title={newChat}
        disabled={cannotBegin}
        onClick={onNewChat}
      >
        <Plus />
      </IconButton>
    </div>
  )
}
