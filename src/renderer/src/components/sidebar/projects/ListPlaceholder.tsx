import { useStore } from 'zustand'
import { Button } from '@renderer/components/common/Button'
import { useProjectList } from './projectListState'

const WIDTHS = ['58%', '84%', '70%', '78%', '46%']

/** Stands where the chats will be: there are none, they are on their way, or the deployment did not say. */
export function ListPlaceholder() {
  const { chat, project, isLoading } = useProjectList()
  const isKnown = useStore(chat.store, (state) => state.isChatHistoryKnown)

  if (isKnown) return <p className="project-list-note">No chats yet.</p>
  if (isLoading)
    return (
      <div className="project-list-skeleton" role="status" aria-label="Loading chats">
        {WIDTHS.map((width) => (
          <span key={width} style={{ width }} />
        ))}
      </div>
    )

  function tryAgain() {
    void project.refreshChatProjects()
    void chat.refreshChatConversations()
  }
  return (
    <div className="project-list-note" role="alert">
      <p>Your chats could not be loaded.</p>
      <Button size="xs" onClick={tryAgain}>
        Try again
      </Button>
    </div>
  )
}
