/*
 * Draws one conversation of the sidebar, either as a form for its name or as a button with a menu
 * beside it. The parent owns all state, including whether the row is being renamed, and hears of
 * each wish through a callback. `ConversationState` picks the one mark or date at the row's end,
 * and `Mark` gives icons their accessible name.
 */
import { Calendar, CircleAlert, Pencil } from 'lucide-react'
import type { MouseEvent, ReactNode } from 'react'
import { Spinner } from '@renderer/components/common/Spinner'
import { isLocalChatKey, type SidebarStatus } from '@renderer/chat/threads/chatThread'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { usePlatform } from '@renderer/session/platform'
import { openChatWindowOnModifierClick } from '../menus/chatWindow'
import { ConversationMenu } from '../menus/ConversationMenu'
import { NameForm } from './NameForm'
import type { ConversationMarks } from './useConversations'
import { useFocusAfterForm } from './useFocusAfterForm'

interface ConversationRowProps {
  conversation: ConversationSummary
  /** Where it can be moved. */
  projects: readonly ChatProject[]
  marks: ConversationMarks
  isActive: boolean
  /**
   * Disables the menu as well as the rename form, while `isBusy` disables the form alone.
   */
  isLoading: boolean
  isBusy: boolean
  isRenaming: boolean
  onOpen(id: string): void
  onRename(): void
  onSaveTitle(title: string): Promise<void>
  onCloseForm(): void
  onMove(projectId: string | null): void
  onDelete(): void
}

export function ConversationRow({
  conversation,
  projects,
  marks,
  isActive,
  isLoading,
  isBusy,
  isRenaming,
  onOpen,
  onRename,
  onSaveTitle,
  onCloseForm,
  onMove,
  onDelete,
}: ConversationRowProps) {
  // Both hooks must stay above the early return for renaming, since React needs the same hooks in
  // the same order at every render.
  const { bridge } = usePlatform()
  const openButton = useFocusAfterForm(isRenaming)
  const { id, project_id, calendar_context } = conversation
  const title = conversation.title.trim() || 'New chat'

  if (isRenaming)
    return (
      <li>
        <NameForm
          label={`Rename ${title}`}
          initial={conversation.title}
          emptyMessage="Enter a conversation title."
          disabled={isBusy || isLoading}
          onSubmit={onSaveTitle}
          onClose={onCloseForm}
        />
      </li>
    )

  // A truthy result means that the click went to a chat window, and `onOpen` is then skipped.
  // `onContextMenu` shares the handler because a Control-click on macOS raises that event.
  const openWindow = (event: MouseEvent) => openChatWindowOnModifierClick(bridge, event, id)
  return (
    <li className="conversation-row">
      <button
        ref={openButton}
        type="button"
        className="conversation-open"
        aria-current={isActive ? 'page' : undefined}
        title={title}
        onClick={(event) => openWindow(event) || onOpen(id)}
        onContextMenu={openWindow}
      >
        {calendar_context?.version === 1 && (
          <Mark label="Calendar conversation">
            <Calendar />
          </Mark>
        )}
        <span className="conversation-title">{title}</span>
        <ConversationState
          status={marks.status}
          hasDraft={marks.hasDraft && !isActive}
          updatedAt={conversation.updated_at}
        />
      </button>
      <ConversationMenu
        title={title}
        projectId={project_id}
        projects={projects}
        isUnsaved={isLocalChatKey(id)}
        disabled={isLoading}
        onRename={onRename}
        onMove={onMove}
        onDelete={onDelete}
      />
    </li>
  )
}

/**
 * The `Record` type makes the compiler ask for an entry here when `SidebarStatus` gains a member.
 */
const STATUS_MARKS: Record<SidebarStatus, { icon: ReactNode; label: string; tooltip: string }> = {
  streaming: { icon: <Spinner />, label: 'Chat is streaming', tooltip: 'Streaming' },
  error: { icon: <CircleAlert />, label: 'Chat has an error', tooltip: 'Error' },
  'done-unread': {
    icon: <span className="conversation-dot" />,
    label: 'Chat has new completed response',
    tooltip: 'New response',
  },
}

interface ConversationStateProps {
  status?: SidebarStatus
  hasDraft: boolean
  updatedAt: string
}

/** What is most worth knowing of a chat; its date when nothing is. */
function ConversationState({ status, hasDraft, updatedAt }: ConversationStateProps) {
  // A status wins over a draft: a streaming chat with unsent text shows the spinner and not the
  // pencil.
  if (status) {
    const { icon, label, tooltip } = STATUS_MARKS[status]
    return (
      <Mark label={label} tooltip={tooltip} variant={status}>
        {icon}
      </Mark>
    )
  }
  // The row passes false for the active conversation, so that one falls through to its date even
  // with a draft.
  if (hasDraft)
    return (
      <Mark label="Unsent draft">
        <Pencil />
      </Mark>
    )
  return <time className="conversation-date">{shortDate(updatedAt)}</time>
}

interface MarkProps {
  label: string
  tooltip?: string
  variant?: string
  children: ReactNode
}

/**
 * With `role="img"` the icon is announced by its label alone; the tooltip may be shorter, as
 * "Streaming" is for "Chat is streaming".
 */
const Mark = ({ label, tooltip = label, variant = 'plain', children }: MarkProps) => (
  <span
    className={`conversation-mark conversation-mark--${variant}`}
    role="img"
    aria-label={label}
    title={tooltip}
  >
    {children}
  </span>
)

/**
 * One formatter serves all rows, as making one is costly. It follows the locale and time zone of
 * the system and leaves out the year.
 */
const dates = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' })

/** Empty for what is no time. */
function shortDate(time: string): string {
  // An unreadable time gives an invalid date, on which `format` would throw a RangeError and break
  // the rendering, so it is tested first.
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? '' : dates.format(date)
}
