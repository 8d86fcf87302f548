import { useEffect } from 'react'
import { useStore } from 'zustand'
import { ChatHistoryLoading } from '@renderer/features/transcript'
import { Button } from '@renderer/kit/controls/Button'
import { painted } from '@renderer/kit/lib/nextFrame'
import { lazyPage } from '@renderer/services/lazyPage'
import { useWindowStatus } from '@renderer/services/windowStatus'
import { ChatApprovalsScope, PendingApprovals } from '../approvals/ChatApprovalsScope'
import { activeChatTitle, activeThread } from '../threads/selectors'
import { useChats } from '../useChats'
import './Chat.css'
import { ChatBanner } from './ChatBanner'
import { ChatGreeting } from './ChatGreeting'
import { PageComposer } from './PageComposer'

/** A new chat needs no transcript, and with it nothing that draws Markdown. */
const ChatTranscript = lazyPage(async () => (await import('./ChatTranscript')).ChatTranscript)

/** A conversation with an agent, and the field to go on with it. */
export function Chat() {
  const chat = useChats()
  const { error: windowError } = useWindowStatus()
  const key = useStore(chat.store, (state) => activeThread(state).key)
  const hasMessages = useStore(chat.store, (state) => activeThread(state).messages.length > 0)
  const isUnread = useStore(chat.store, (state) => {
    const { conversationId, isRead, messages } = activeThread(state)
    return conversationId !== null && !isRead && messages.length === 0
  })
  const error = useStore(chat.store, (state) => activeThread(state).error) || windowError
  const title = useStore(chat.store, activeChatTitle)
  const isNew = !hasMessages && !isUnread

  useEffect(() => {
    painted()
      .then(ChatTranscript.preload)
      .catch(() => {
        // Loaded again with the first message, where a failure has its place.
      })
  }, [])

  return (
    <div className={isNew ? 'chat-page chat-page--empty' : 'chat-page'}>
      <h1 className="visually-hidden">{title || (isNew ? 'New chat' : 'Chat')}</h1>
      {isNew && <ChatGreeting />}
      {hasMessages && <ChatTranscript key={key} />}
      {!hasMessages && isUnread && !error && <ChatHistoryLoading />}
      <div className="bottom-composer">
        {error && (
          <ChatBanner message={error}>
            {isUnread && (
              <Button variant="link" onClick={() => void chat.retryOpening()}>
                Try again
              </Button>
            )}
          </ChatBanner>
        )}
        <ChatApprovalsScope>
          <PendingApprovals />
          <PageComposer />
        </ChatApprovalsScope>
      </div>
    </div>
  )
}
