/*
 * Gives the messages on screen their actions: it builds one scope object from message actions,
 * document actions and workflow openers, and hands it through context to the transcript. The
 * chat's store is read when an action runs, not when it is built, so the same objects serve
 * whichever chat is active by then. The key remounts the transcript for another chat, while the
 * scope above it lives on.
 */
import { useMemo } from 'react'
import { useDocumentReader } from '@renderer/features/documents'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { useNavigate } from '@renderer/kit/router/Router'
import { useConnection } from '@renderer/services/session/connection'
import { threadAttachments } from '../composer/attachments/attachmentStores'
import { createDocumentActions } from '../messageActions/createDocumentActions'
import { createMessageActions } from '../messageActions/createMessageActions'
import { type MessageScope, MessageScopeProvider } from '../messageActions/messageScope'
import { activeConversationId, activeThread, citingConversationId } from '../threads/selectors'
import { useAttachmentQueue, useChats } from '../useChats'
import { ChatTranscript } from './ChatTranscript'

/** The transcript of the chat on screen. What was done to messages stays while people move between chats. */
export function PageTranscript({ chatKey }: { chatKey: string }) {
  const chat = useChats()
  const connection = useConnection()
  const reader = useDocumentReader()
  const attachments = useAttachmentQueue()
  const workflows = useWorkflowActions()
  // chatKey is left out of the dependencies on purpose: with it, a change of chat would build new
  // actions and lose what the old ones hold.
  const made = useMemo(() => {
    const state = chat.store.getState
    const openConversation = (id: string) =>
      void chat.openChatConversation(id, { behindSettings: true })
    return {
      openConversation,
      actions: createMessageActions({
        connection,
        attachments,
        // A function, not a value: an id taken here would stay that of the chat which was active
        // when the memo ran.
        conversationId: () => activeConversationId(state()),
        composerFiles: () => threadAttachments(chat, activeThread(state()).key),
        openConversation,
      }),
      documents: createDocumentActions({
        connection,
        reader,
        citingConversationId: () => citingConversationId(state()),
      }),
    }
  }, [chat, connection, reader, attachments])
  // Context consumers render again when the value's identity changes, so the merged object is
  // memoized too.
  const scope = useMemo(() => ({ ...made, workflows }), [made, workflows])
  useStarted(made.actions)
  return (
    <MessageScopeProvider value={scope}>
      <ChatTranscript key={chatKey} />
    </MessageScopeProvider>
  )
}

/** How a turn's workflows are opened from the chat on screen, which the workflow's page can lead back to. */
function useWorkflowActions(): MessageScope['workflows'] {
  const chat = useChats()
  const navigate = useNavigate()
  return useMemo(() => {
    function open(workflowId: string, isSource: boolean) {
      const query = new URLSearchParams()
      const conversationId = activeConversationId(chat.store.getState())
      if (isSource) query.set('view', 'source')
      if (conversationId) query.set('chat', conversationId)
      // For workflow "a/b" as source, from conversation "c1", the address is
      // /workflows/a%2Fb?view=source&chat=c1; with neither parameter the question mark goes as
      // well.
      const search = query.size > 0 ? `?${query}` : ''
      navigate(`/workflows/${encodeURIComponent(workflowId)}${search}`)
    }
    return {
      onOpenWorkflow: (workflowId) => open(workflowId, false),
      onInspectSource: ({ workflow_id }) => open(workflow_id, true),
    }
  }, [chat, navigate])
}
