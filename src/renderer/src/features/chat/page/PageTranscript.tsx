import { useEffect, useMemo } from 'react'
import { useDocumentReader } from '@renderer/features/documents'
import { useConnection } from '@renderer/services/session/connection'
import { threadAttachments } from '../composer/attachments/attachmentStores'
import { createDocumentActions } from '../messageActions/createDocumentActions'
import { createMessageActions } from '../messageActions/createMessageActions'
import { MessageScopeProvider } from '../messageActions/messageScope'
import { activeConversationId, activeThread, citingConversationId } from '../threads/selectors'
import { useAttachmentQueue, useChats } from '../useChats'
import { ChatTranscript } from './ChatTranscript'
import { useWorkflowActions } from './useWorkflowActions'

/** The transcript of the chat on screen. What was done to messages stays while people move between chats. */
export function PageTranscript({ chatKey }: { chatKey: string }) {
  const chat = useChats()
  const connection = useConnection()
  const reader = useDocumentReader()
  const attachments = useAttachmentQueue()
  const workflows = useWorkflowActions()
  const made = useMemo(() => {
    const state = chat.store.getState
    const openConversation = (id: string) => void chat.openChatConversation(id)
    return {
      openConversation,
      actions: createMessageActions({
        connection,
        attachments,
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
  const scope = useMemo(() => ({ ...made, workflows }), [made, workflows])
  useEffect(() => made.actions.follow(), [made])
  return (
    <MessageScopeProvider value={scope}>
      <ChatTranscript key={chatKey} />
    </MessageScopeProvider>
  )
}
