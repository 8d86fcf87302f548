/*
 * Joins the chat store and the project store into one list of groups. Conversations are sorted
 * into groups, each group is drawn as a ProjectGroup, and its ConversationList gets a function
 * that draws the rows. Only what is passing lives in this component: which name is being edited,
 * which dialog is open and which creation request has been dealt with. Changes to chats and
 * projects go to the two controllers, except deleting a project, which the parent handles.
 */
import { FolderPlus } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '@renderer/components/common/IconButton'
import type {
  ChatProjectController,
  ChatThreadController,
} from '@renderer/hooks/chatSession/chatSessionTypes'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { ConversationList } from './ConversationList'
import { ConversationRow } from './ConversationRow'
import { type ConversationGroup, groupConversations } from './conversationGroups'
import { useExpandedGroups } from './expandedGroups'
import { ListPlaceholder } from './ListPlaceholder'
import { NameForm } from './NameForm'
import { ProjectGroup } from './ProjectGroup'
import './ProjectList.css'
import { type OpenDialog, ProjectListDialog } from './ProjectListDialog'
import { useConversations } from './useConversations'
import { useFocusAfterForm } from './useFocusAfterForm'
import { useOpenConversation } from './useOpenConversation'

const ENTER_A_PROJECT_NAME = 'Enter a project name.'

export interface ProjectListProps {
  chat: ChatThreadController
  project: ChatProjectController
  /** Its chats move out first. */
  onDeleteChatProject(projectId: string): Promise<void>
  /** The window is at work for the person. */
  appBusy: boolean
  /** A chat is being prepared for a local folder; no other begins meanwhile. */
  localFolderSetupPending?: boolean
}

/** What the person talks about with agents: the chats outside every project, and those of each project. */
export function ProjectList({
  chat,
  project,
  onDeleteChatProject,
  appBusy,
  localFolderSetupPending = false,
}: ProjectListProps) {
  // Read without a selector, so any change of the project store renders the list again.
  const { chatProjects, activeChatProjectTarget, projectCreationRequestId } = useStore(
    project.store,
  )
  const isLoading = useStore(chat.store, (state) => state.isLoadingChatHistory)
  const { conversations, marksOf } = useConversations(chat)
  const { shownId, openConversation } = useOpenConversation(chat)
  const { expanded, setGroupExpanded } = useExpandedGroups()
  // Starts at the id found on mounting, so a request made before the list appeared does not open
  // the form.
  const [answeredRequestId, setAnsweredRequestId] = useState(projectCreationRequestId)
  // The group key of the project whose header gives way to a form. Holding a single id means that
  // renaming a second project closes the form of the first.
  const [renamedProjectId, setRenamedProjectId] = useState<string | null>(null)
  const [renamedConversationId, setRenamedConversationId] = useState<string | null>(null)
  // Holds the chat or project along with the kind, so the dialog keeps showing the one it was
  // opened for even if the list changes meanwhile.
  const [dialog, setDialog] = useState<OpenDialog | null>(null)

  // The form is open while the store's id differs from the answered one. With 3 on mounting, a new
  // id of 4 opens it, and closing the form records 4, which makes both equal again. The store is
  // never written to for this.
  const isCreating = projectCreationRequestId !== answeredRequestId
  const createButton = useFocusAfterForm(isCreating)
  // Blocks new chats, new projects and the project menu alike. The forms for project names also
  // look at appBusy, which does not disable these buttons.
  const cannotBegin = isLoading || localFolderSetupPending
  const groups = groupConversations(chatProjects, conversations)
  // Judged by projects and conversations, not by the groups made from them: one project without
  // chats is enough to show the list instead of the placeholder.
  const isEmpty = chatProjects.length === 0 && conversations.length === 0

  // The group's key doubles as the project target. The target is selected before the new chat
  // starts, so that the chat begins with this group already chosen; the group is expanded as well,
  // even if it was closed.
  function startChatIn({ key }: ConversationGroup) {
    setGroupExpanded(key, true)
    project.selectChatProjectTarget(key)
    chat.startNewChat({ retargetPendingThread: true })
  }

  // Relies on a project's id being the key of its group: the same id expands the group here and is
  // compared with group.key in renderGroup. If the two differed, the form would not appear.
  function startRenaming({ id }: ChatProject) {
    setGroupExpanded(id, true)
    setRenamedProjectId(id)
  }

  // Handed to ConversationList as a function, so the rows can reach the rename and dialog state
  // kept here without passing it through the group. A row is active by shownId, which is a chosen
  // chat even before it has loaded.
  const renderConversationRow = (conversation: ConversationSummary) => (
    <ConversationRow
      key={conversation.id}
      conversation={conversation}
      projects={chatProjects}
      marks={marksOf(conversation.id)}
      isActive={conversation.id === shownId}
      isLoading={isLoading}
      isBusy={appBusy}
      isRenaming={conversation.id === renamedConversationId}
      onOpen={openConversation}
      onRename={() => setRenamedConversationId(conversation.id)}
      onSaveTitle={(title) => chat.handleRenameChatConversation(conversation.id, title)}
      onCloseForm={() => setRenamedConversationId(null)}
      onMove={(projectId) => void chat.handleMoveChatConversation(conversation.id, projectId)}
      onDelete={() => setDialog({ kind: 'delete-chat', conversation })}
    />
  )

  // The form prop is false for all groups but the one being renamed, and ProjectGroup then falls
  // back to its header. Toggling derives the new value from the expanded set of this render.
  const renderGroup = (group: ConversationGroup) => (
    <ProjectGroup
      key={group.key}
      group={group}
      isActive={group.key === activeChatProjectTarget}
      isExpanded={expanded.has(group.key)}
      cannotBegin={cannotBegin}
      onToggle={() => setGroupExpanded(group.key, !expanded.has(group.key))}
      onNewChat={() => startChatIn(group)}
      onRename={startRenaming}
      onEditInstructions={(of) => setDialog({ kind: 'instructions', project: of })}
      onDelete={(of) => setDialog({ kind: 'delete-project', project: of })}
      form={
        group.key === renamedProjectId && (
          <NameForm
            label={`Rename ${group.name}`}
            initial={group.name}
            emptyMessage={ENTER_A_PROJECT_NAME}
            disabled={appBusy || isLoading}
            onSubmit={(name) => project.handleRenameChatProject(group.key, name)}
            onClose={() => setRenamedProjectId(null)}
          />
        )
      }
    >
      <ConversationList
        chat={chat}
        group={group}
        isLoading={isLoading}
        renderConversationRow={renderConversationRow}
      />
    </ProjectGroup>
  )

  // The creation form is keyed by the request id, so another request mounts a fresh form instead
  // of keeping the typed text. While it is open in an empty list, the placeholder stays away, and
  // "No chats yet." does not stand below the form.
  return (
    <section className="project-list" aria-label="Projects">
      <header className="project-list-header">
        <h2>Projects</h2>
        <IconButton
          ref={createButton}
          variant="borderless"
          size="xs"
          aria-label="New project"
          title="New project"
          disabled={cannotBegin}
          onClick={project.handleStartChatProjectCreate}
        >
          <FolderPlus />
        </IconButton>
      </header>
      {isCreating && (
        <NameForm
          key={projectCreationRequestId}
          label="New project name"
          placeholder="New project"
          emptyMessage={ENTER_A_PROJECT_NAME}
          disabled={appBusy || cannotBegin}
          onSubmit={project.handleCreateChatProject}
          onClose={() => setAnsweredRequestId(projectCreationRequestId)}
        />
      )}
      {isEmpty ? (
        !isCreating && <ListPlaceholder chat={chat} project={project} />
      ) : (
        <ul className="project-groups">{groups.map(renderGroup)}</ul>
      )}
      {dialog && (
        <ProjectListDialog
          {...dialog}
          isBusy={appBusy}
          onDeleteConversation={chat.handleDeleteChatConversation}
          onDeleteProject={onDeleteChatProject}
          onSaveInstructions={project.handleUpdateChatProjectInstructions}
          onClose={() => setDialog(null)}
        />
      )}
    </section>
  )
}
