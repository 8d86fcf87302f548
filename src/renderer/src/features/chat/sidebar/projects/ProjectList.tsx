/*
 * Builds the sidebar's list of projects and chats. ProjectList creates the shared state once and
 * hands it down by context; the header, the groups and the dialog read it from there instead of
 * taking props. The header starts and names new projects, while the groups choose between a
 * skeleton, a failure note, an empty note and the list itself, depending on what is loaded and
 * known.
 */
import { FolderPlus } from 'lucide-react'
import { useRef } from 'react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { type ConversationGroup, groupConversations } from './conversationGroups'
import { NameForm } from './NameForm'
import { ProjectGroup } from './ProjectGroup'
import './ProjectList.css'
import { ProjectListDialog } from './ProjectListDialog'
import {
  type ProjectListProps,
  ProjectListContext,
  useProjectList,
  useProjectListState,
} from './projectListState'
import { useFocusAfterForm } from './useFocusAfterForm'
import { useRowKeys } from './useRowKeys'

/** What the person talks about with agents: the chats outside every project, and those of each project. */
export function ProjectList(props: ProjectListProps) {
  // Only this component may call useProjectListState. A second call would hold its own dialog and
  // rename state, and the parts below would no longer agree.
  const list = useProjectListState(props)
  return (
    <ProjectListContext value={list}>
      <section
        className="project-list"
        aria-label="Projects"
        onPointerEnter={() => list.pointAt(true)}
        onPointerLeave={() => list.pointAt(false)}
      >
        <ProjectListHeader />
        <ProjectGroups />
        {list.dialog && <ProjectListDialog {...list.dialog} />}
      </section>
    </ProjectListContext>
  )
}

function ProjectGroups() {
  const { chatProjects, conversations, isCreating, ...list } = useProjectList()
  // Chats and projects are loaded separately, so either can be known without the other.
  const isComplete = list.areChatsKnown && list.areChatProjectsKnown
  const isEmpty = chatProjects.length === 0 && conversations.length === 0

  // Only a list that is not yet complete gives way to the skeleton; a refresh of a complete one
  // leaves the rows in place.
  if (!isComplete && list.isLoading) return <ListSkeleton />
  // While a first project is being named, this note stays away and only the form shows.
  if (isComplete && isEmpty && !isCreating)
    return <p className="project-list-note">No chats yet.</p>
  // What is known is shown even if the other part failed. With three chats but no projects known,
  // the failure note stands above the groups.
  return (
    <>
      {!isComplete && <ListFailure />}
      {!isEmpty && <GroupList groups={groupConversations(chatProjects, conversations)} />}
    </>
  )
}

/**
 * The ref and the handlers from useRowKeys belong on the same element.
 */
function GroupList({ groups }: { groups: readonly ConversationGroup[] }) {
  const list = useRef<HTMLUListElement>(null)
  return (
    <ul ref={list} className="project-groups" {...useRowKeys(list)}>
      {groups.map((group) => (
        <ProjectGroup key={group.key} group={group} />
      ))}
    </ul>
  )
}

/** Where projects begin. */
function ProjectListHeader() {
  // isCreating holds as long as the store's creation request differs from the last one answered;
  // stopCreating marks the current one as answered.
  const { project, projectCreationRequestId, isCreating, stopCreating, ...list } = useProjectList()
  const createButton = useFocusAfterForm(isCreating)

  async function create(name: string) {
    // If this rejects, nothing below runs and the failure reaches the form, which keeps the text.
    await project.createProject(name)
    // Read from the store after the wait, because the values of this render date from before the
    // project existed. The active target is taken to be the new project.
    const { activeChatProjectTarget: created } = project.store.getState()
    if (created) list.setGroupExpanded(created, true)
  }

  // The request id is the form's key, so another request starts with a fresh form instead of the
  // text typed before.
  return (
    <>
      <header className="project-list-header">
        <h2>Projects</h2>
        <IconButton
          ref={createButton}
          variant="borderless"
          size="xs"
          aria-label="New project"
          title="New project"
          waiting={list.cannotBegin}
          onClick={project.startProjectCreation}
        >
          <FolderPlus />
        </IconButton>
      </header>
      {isCreating && (
        <NameForm
          key={projectCreationRequestId}
          label="New project name"
          placeholder="New project"
          emptyMessage="Enter a project name."
          waiting={list.appBusy || list.cannotBegin}
          onSubmit={create}
          onClose={stopCreating}
        />
      )}
    </>
  )
}

/** Says which part of the list is missing because the deployment did not tell. */
function ListFailure() {
  // When both parts are missing, the text names the chats.
  const { chat, project, areChatsKnown } = useProjectList()

  // Asks for both parts again, whichever is missing. Neither call waits for the other.
  function tryAgain() {
    void project.refreshChatProjects()
    void chat.refreshChatConversations()
  }
  return (
    <ReadFailure
      text={`Your ${areChatsKnown ? 'projects' : 'chats'} could not be loaded.`}
      onRetry={tryAgain}
    />
  )
}

/**
 * The widths double as keys, so they have to differ from each other.
 */
const WIDTHS = ['58%', '84%', '70%', '78%', '46%']

/** The shape of a group with its chats, which are on their way. */
const ListSkeleton = () => (
  <div className="project-list-skeleton" role="status" aria-label="Loading chats">
    {WIDTHS.map((width) => (
      <span key={width} style={{ width }} />
    ))}
  </div>
)
