/*
 * Shows one group of the list: a header that folds it, the tools for it, and its conversations
 * while it is open. Whether it is open, active or being renamed comes from the shared list state,
 * compared by the group's key, so the header and the tools act by changing that state. The group
 * also watches which row has the focus, to pass it on when that row disappears.
 */
import { Folder, FolderOpen, NotebookText, Plus } from 'lucide-react'
import { type FocusEvent, useEffect, useRef } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { ProjectMenu } from '../menus/ProjectMenu'
import type { ConversationGroup } from './conversationGroups'
import { ConversationList } from './ConversationList'
import { NameForm } from './NameForm'
import './ProjectGroup.css'
import { useProjectList } from './projectListState'
import { useFocusAfterForm } from './useFocusAfterForm'

export function ProjectGroup({ group }: { group: ConversationGroup }) {
  const { key, name, project } = group
  const list = useProjectList()
  // While this holds, the form replaces the whole header, including the menu that started the
  // renaming; useFocusAfterForm is given the toggle for when the header is back.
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
          waiting={list.appBusy || list.isLoading}
          onSubmit={(changed) => list.project.renameProject(key, changed)}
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

/**
 * General has no project and so gets no menu, only the button for a new chat.
 */
function GroupTools({ group: { key, name, project } }: { group: ConversationGroup }) {
  const list = useProjectList()
  const label = `New chat in ${name}`

  function startChat() {
    // The group is unfolded so that its chats are in view.
    list.setGroupExpanded(key, true)
    // Has to come before startNewChat, which is not told the project itself.
    list.project.selectChatProjectTarget(key)
    list.chat.startNewChat({ retargetPendingThread: true })
  }

  return (
    <>
      {project && (
        <ProjectMenu
          project={project}
          waiting={list.cannotBegin}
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
        waiting={list.cannotBegin}
        onClick={startChat}
      >
        <Plus />
      </IconButton>
    </>
  )
}

/** Goes on with the next chat of a group when the one that has the focus leaves it, else with the group itself. */
function useFocusOfNeighbour() {
  const group = useRef<HTMLLIElement>(null)
  // Index of the row that holds the focus, or -1. A ref, because the effect has to read it after
  // the row is gone and a change needs no render.
  const place = useRef(-1)
  // Reads the DOM afresh on each call, so the effect sees the rows that are left.
  const rows = () => [...(group.current?.querySelectorAll('.conversation-row') ?? [])]

  // Has no dependency list on purpose: any render of the group may be the one that took a row
  // away.
  useEffect(() => {
    // Needed because at(-1) would otherwise pick the last row.
    if (place.current < 0) return
    // If the focus was in the third of four rows and that row goes, place 2 now holds the former
    // fourth. If the third was the last, at(2) finds nothing and at(-1) gives the second. With no
    // rows left, the first button of the group is taken.
    const next = rows().at(place.current) ?? rows().at(-1) ?? group.current
    recoverFocus(next?.querySelector('button'))
  })

  return {
    ref: group,
    // React lets focus events bubble, so one handler on the group hears all its rows. Focus in the
    // header or on "Load more" is in no row and gives -1.
    onFocus({ target }: FocusEvent) {
      place.current = rows().findIndex((row) => row.contains(target))
    },
    // A row that is taken away says nothing of the kind.
    onBlur() {
      // When the focus moves between rows, blur comes first and the following focus sets the new
      // index.
      place.current = -1
    },
  }
}
