/*
 * Shows the chat session that belongs to a document's path, with its own message scope, approvals,
 * file drop and composer. The session is looked up outside the component's state, and the
 * component subscribes to its store, starts it and tells the owner when a turn settles. Messages,
 * links and approvals inside reach this session through the two providers, not the main chat.
 */
import { Eraser, Square } from 'lucide-react'
import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import type { DocumentReaderController } from '@renderer/features/documents'
import { ChatHistoryLoading } from '@renderer/features/transcript'
import { ErrorBanner } from '@renderer/kit/controls/ErrorBanner'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { chatBeside } from '../approvals/approvedChats'
import { ChatApprovalsScope, PendingApprovals } from '../approvals/ChatApprovalsScope'
import { useDrafts } from '@renderer/services/drafts/useDraft'
import { sideChatField } from '../composer/composerField'
import { createDocumentActions } from '../messageActions/createDocumentActions'
import { createMessageActions } from '../messageActions/createMessageActions'
import { MessageScopeProvider } from '../messageActions/messageScope'
import '../page/Chat.css'
import { useDropOnChat } from '../page/useChatFileDrop'
import { useAttachmentQueue } from '../useChats'
import './SideChat.css'
import { scopedChatsOf } from './scopedChatsOf'
import { SideChatComposer } from './SideChatComposer'
import { SideChatTranscript } from './SideChatTranscript'

export interface SideChatProps {
  /** Of the document that the chat is about. */
  path: string
  title: string
  /** Shows what answers name. */
  reader: DocumentReaderController
  onClose(): void
  /** A turn is over, and may have changed the document. */
  onTurnSettled(): void
}

/** A conversation about one document, beside it. It goes on while nobody looks. */
export function SideChat(props: SideChatProps) {
  const connection = useConnection()
  // The key mounts a fresh component for another document, so no hook state or effect carries over
  // from one path to the next. A new connection for the same path arrives as a changed prop
  // instead. Without a connection nothing is drawn.
  return connection && <ConnectedSideChat {...props} key={props.path} connection={connection} />
}

function ConnectedSideChat({
  connection,
  path,
  title,
  reader,
  onClose,
  onTurnSettled,
}: SideChatProps & { connection: Connection }) {
  // Looked up at each render. The memos and effects below depend on this object, so they hold just
  // as long as the lookup yields the same session for the path.
  const chat = scopedChatsOf(connection, useDrafts()).getOrCreateScopedChatSession(path)
  const approvedChat = useMemo(() => chatBeside(path, chat), [path, chat])
  const queue = useAttachmentQueue()
  const { attachments } = chat
  // Dropped files go straight to this session's attachments, the same ones that the message
  // actions get as composer files.
  const { isDragActive, dropHandlers } = useDropOnChat((files) => queue.add(attachments, files))
  // Its identity rests on the props too: an owner that passes a new onTurnSettled at each render
  // would get new actions each time. That callback also runs when a document action restores
  // something, not just after a turn.
  const scope = useMemo(() => {
    const openConversation = (id: string) => void chat.openConversation(id)
    return {
      isSideChat: true as const,
      openConversation,
      // Their pages are in the main window, behind this one.
      workflows: {},
      actions: createMessageActions({
        connection,
        attachments: queue,
        // Asked for when an action runs, as the id in the store can change while the scope stays
        // the same.
        conversationId: () => chat.store.getState().conversationId,
        composerFiles: () => attachments,
        openConversation,
      }),
      documents: createDocumentActions({
        connection,
        reader,
        besideDocument: path,
        onRestored: onTurnSettled,
      }),
    }
  }, [connection, chat, queue, attachments, reader, path, onTurnSettled])

  useStarted(scope.actions)
  // Whatever registering returns serves as the effect's cleanup, run before a new callback is
  // registered and on unmount. The effect stands ahead of starting the chat, which can settle
  // turns.
  useEffect(() => chat.registerOnTurnSettled(onTurnSettled), [chat, onTurnSettled])
  useStarted(chat)

  // Without a selector this subscribes to the whole state, so each change of it renders the panel
  // again.
  const { status, error, isStreaming } = useStore(chat.store)
  // Decides what fills the panel. With messages, the transcript stays whatever the status is, and
  // the error banner below is left out. Without them, "idle" and "resolving" show the loading
  // state and "error" shows the banner, so an empty chat that is "ready" shows just the composer
  // and any approvals.
  const hasMessages = useStore(chat.store, ({ messages }) => messages.length > 0)
  return (
    <section className="side-chat" aria-label={`Chat about ${title}`} {...dropHandlers}>
      {isDragActive && (
        <div className="chat-drop" aria-hidden="true">
          Drop files to attach them
        </div>
      )}
      <PanelHeader
        title={title}
        titleTooltip={title}
        titleLevel={3}
        subtitle="Chat"
        close={{ label: 'Close chat', onClick: onClose }}
      >
        {isStreaming && (
          <PanelTool label="Stop response" onClick={() => void chat.stop()}>
            <Square />
          </PanelTool>
        )}
        <PanelTool
          label="Clear conversation"
          disabled={
            (isStreaming && 'Stop the response first.') ||
            (!hasMessages && 'There is nothing to clear yet.')
          }
          waiting={status !== 'ready'}
          onClick={() => void chat.clear()}
        >
          <Eraser />
        </PanelTool>
      </PanelHeader>
      <MessageScopeProvider value={scope}>
        <ChatApprovalsScope chat={approvedChat}>
          <div className="chat-page">
            {hasMessages && <SideChatTranscript chat={chat} />}
            {!hasMessages && (status === 'resolving' || status === 'idle') && (
              <ChatHistoryLoading />
            )}
            <div className="bottom-composer">
              {!hasMessages && status === 'error' && (
                <ErrorBanner message={error ?? 'Unable to load this chat.'} />
              )}
              <PendingApprovals findField={sideChatField} />
              <SideChatComposer chat={chat} path={path} title={title} />
            </div>
          </div>
        </ChatApprovalsScope>
      </MessageScopeProvider>
    </section>
  )
}
