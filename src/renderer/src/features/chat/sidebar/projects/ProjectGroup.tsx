import { Folder, FolderOpen, NotebookText, Plus } from 'lucide-react'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { ProjectMenu } from '../menus/ProjectMenu'
import { ConversationList } from './ConversationList'
import type { ConversationGroup } from './conversationGroups'
import { NameForm } from './NameForm'
import './ProjectGroup.css'
import { useProjectList } from './projectListState'
import { useFocusAfterForm } from './useFocusAfterForm'
import { useFocusOfNeighbour } from './useFocusOfNeighbour'

export function ProjectGroup({ group }: { group: ConversationGroup }) {
  const { key, name, project } = group
  const list = useProjectList()
  const isRenaming = key === list.renamedProjectId
  const isExpanded = list.expanded.has(key)
  const isActive = key === list.activeChatProjectTarget
  const toggle = useFocusAfterForm(isRenaming)
  const focusOfNeighbour = useFocusOfNeighbour()

  return (
    <li className="project-group" {...focusOfNeighbour}>
      {isRenaming ? (
        <NameForm
          label={`Rename ${name}`}
          initial={name}
          emptyMessage="Enter a project name."
          disabled={list.appBusy || list.isLoading}
          onSubmit={(changed) => list.project.handleRenameChatProject(key, changed)}
          onClose={() => list.renameProject(null)}
        />
      ) : (
        <div className={classNames('project-header', isActive && 'project-header--active')}>
          <button
            ref={toggle}
            type="button"
            className="project-toggle"
            aria-expanded={isExpanded}
            aria-current={isActive || undefined}
            title={name}
            onClick={() => list.setGroupExpanded(key, !isExpanded)}
          >
            {isExpanded ? <FolderOpen /> : <Folder />}
            <span className="project-name">{name}</span>
            {project?.instructions && <InstructionsMark />}
          </button>
          <GroupTools group={group} />
        </div>
      )}
      {isExpanded && <ConversationList group={group} />}
    </li>
  )
}

const InstructionsMark = () => (
  <span
    className="project-instructions-mark"
    role="img"
    aria-label="Has project instructions"
    title="Has project instructions"
  >
    <NotebookText />
  </span>
)

function GroupTools({ group: { key, name, project } }: { group: ConversationGroup }) {
  const list = useProjectList()
  const label = `New chat in ${name}`

  function startChat() {
    list.setGroupExpanded(key, true)
    list.project.selectChatProjectTarget(key)
    list.chat.startNewChat({ retargetPendingThread: true })
  }

  return (
    <>
      {project && (
        <ProjectMenu
          project={project}
          disabled={list.cannotBegin}
          onRename={() => {
            list.setGroupExpanded(key, true)
            list.renameProject(key)
          }}
          onEditInstructions={() => list.openDialog({ kind: 'instructions', project })}
          onDelete={() => list.openDialog({ kind: 'delete-project', project })}
        />
      )}
      <IconButton
        variant="borderless"
        size="xs"
        aria-label={label}
        title={label}
        disabled={list.cannotBegin}
        onClick={startChat}
      >
        <Plus />
      </IconButton>
    </>
  )
}
