import { Button } from '@renderer/kit/controls/Button'
import { useProjectList } from './projectListState'

/** Says which part of the list is missing because the deployment did not tell. */
export function ListFailure() {
  const { chat, project, areChatsKnown } = useProjectList()

  function tryAgain() {
    void project.refreshChatProjects()
    void chat.refreshChatConversations()
  }
  return (
    <div className="project-list-note" role="alert">
      <p>Your {areChatsKnown ? 'projects' : 'chats'} could not be loaded.</p>
      <Button size="xs" onClick={tryAgain}>
        Try again
      </Button>
    </div>
  )
}
