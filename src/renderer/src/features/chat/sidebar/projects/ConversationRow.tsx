/*
 * Shows one conversation as a row with a button that opens it and a menu of actions, or as a form
 * while it is being renamed. Which row is renamed is shared state of the list, so the menu sets
 * the id, the row turns into the form, and closing the form clears the id again. Deleting only
 * opens a dialog, which the list renders elsewhere.
 */
import { Calendar } from 'lucide-react'
import type { MouseEvent, Ref } from 'react'
import { focusComposer } from '../../composer/composerField'
import { isChatKey } from '../../threads/chatThread'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { usePlatform } from '@renderer/services/session/platform'
import { openChatWindow, openChatWindowOnModifierClick } from '../menus/chatWindow'
import { ConversationMenu } from '../menus/ConversationMenu'
import { ConversationMark, ConversationState } from './ConversationState'
import { NameForm } from './NameForm'
import { useProjectList } from './projectListState'
import { useFocusAfterForm } from './useFocusAfterForm'

export function ConversationRow({ conversation }: { conversation: ConversationSummary }) {
  const { id } = conversation
  const { bridge } = usePlatform()
  const { renamedConversationId, renameConversation, ...list } = useProjectList()
  const isRenaming = id === renamedConversationId
  // Called before the early return below, because hooks have to run in the same order on each
  // render.
  const openButton = useFocusAfterForm(isRenaming)
  // A title of blanks counts as none here, while the rename form starts with the stored title as
  // it is.
  const title = conversation.title.trim() || 'New chat'

  // ProjectGroup finds rows by the class conversation-row and focuses the first button in them, so
  // the open button has to stay ahead of the menu. The form's item goes without the class and is
  // not counted as a row.
  if (!isRenaming)
    return (
      <li className="conversation-row">
        <ConversationButton ref={openButton} title={title} conversation={conversation} />
        <ConversationMenu
          title={title}
          projectId={conversation.project_id}
          projects={list.chatProjects}
          isUnsaved={isChatKey(id)}
          waiting={list.isLoading}
          onOpenWindow={bridge && (() => openChatWindow(bridge, id))}
          onRename={() => renameConversation(id)}
          onMove={(projectId) => void list.chat.moveConversation(id, projectId)}
          onDelete={() => list.openDialog({ kind: 'delete-chat', conversation })}
        />
      </li>
    )
  return (
    <li>
      <NameForm
        label={`Rename ${title}`}
        initial={conversation.title}
        emptyMessage="Enter a conversation title."
        waiting={list.appBusy || list.isLoading}
        onSubmit={(changed) => list.chat.renameConversation(id, changed)}
        onClose={() => renameConversation(null)}
      />
    </li>
  )
}

interface ConversationButtonProps {
  ref: Ref<HTMLButtonElement>
  title: string
  conversation: ConversationSummary
}

function ConversationButton({ ref, title, conversation }: ConversationButtonProps) {
  const { bridge } = usePlatform()
  const { chat, marksOf, activeChatId } = useProjectList()
  const { id, calendar_context, updated_at } = conversation
  const { status, hasDraft } = marksOf(id)
  const isActive = id === activeChatId
  // Serves clicks and context menus alike, since on macOS a click with Ctrl arrives as
  // contextmenu. When it returns false, the event keeps its usual effect.
  const openWindow = (event: MouseEvent) => openChatWindowOnModifierClick(bridge, event, id)
  return (
    <button
      ref={ref}
      type="button"
      className="conversation-open"
      aria-current={isActive ? 'page' : undefined}
      title={title}
      onClick={(event) => {
        // Without this return the chat would open in this window as well as in its own.
        if (openWindow(event)) return
        void chat.openChatConversation(id)
        // For the chat that is already on screen, a click takes the person back to the text field.
        // Its draft mark is left out below for the same chat.
        if (isActive) focusComposer()
      }}
      onContextMenu={openWindow}
    >
      {calendar_context?.version === 1 && (
        <ConversationMark label="Calendar conversation">
          <Calendar />
        </ConversationMark>
      )}
      <span className="conversation-title">{title}</span>
      <ConversationState status={status} hasDraft={hasDraft && !isActive} updatedAt={updated_at} />
    </button>
  )
}
