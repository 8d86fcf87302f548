import { BookOpenText, Folder } from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { useClock } from '@renderer/kit/controls/useClock'
import { localFormat } from '@renderer/kit/lib/localFormat'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { ProjectInstructionsDialog } from '../sidebar/menus/ProjectInstructionsDialog'
import { useChatProjects } from '../useChats'
import './ChatStart.css'

const MINUTE_MS = 60_000

const today = localFormat({
  weekday: 'long',
  month: 'long',
  day: 'numeric',
})

function salutation(hour: number): string {
  if (hour < 12) return 'Good Morning'
  return hour < 18 ? 'Good Afternoon' : 'Good Evening'
}

/** Stands above the field of an empty chat. */
export function ChatGreeting() {
  const user = useCurrentUser()
  // Whoever comes back in the morning finds no good evening.
  const now = useClock(true, MINUTE_MS)
  // The browser needs 20 ms for the first date that it writes: people see the field without waiting for that.
  const day = useDeferredValue(now, null)
  return (
    <header className="chat-greeting">
      <p>{day === null ? '\u00a0' : today.format(day)}</p>
      <strong>{`${salutation(new Date(now).getHours())}, ${user?.full_name || user?.email || 'User'}`}</strong>
      <ChatProjectLine />
    </header>
  )
}

/** The project that the new chat will belong to, with what agents heed in it. */
function ChatProjectLine() {
  const projects = useChatProjects()
  const project = useStore(projects.store, ({ chatProjects, activeChatProjectTarget }) =>
    chatProjects.find(({ id }) => id === activeChatProjectTarget),
  )
  const [isEditing, setIsEditing] = useState(false)
  if (!project) return null
  const action = project.instructions ? 'Edit instructions' : 'Add instructions'
  return (
    <div className="chat-greeting-project">
      <Folder />
      <span>{project.name}</span>
      <IconButton
        variant="borderless"
        size="xs"
        aria-label={action}
        title={action}
        onClick={() => setIsEditing(true)}
      >
        <BookOpenText />
      </IconButton>
      {isEditing && (
        <ProjectInstructionsDialog
          project={project}
          onSave={projects.updateProjectInstructions}
          onClose={() => setIsEditing(false)}
        />
      )}
    </div>
  )
}
