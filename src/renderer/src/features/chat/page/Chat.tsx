import { useStore } from 'zustand'
import { ChatHistoryLoading } from '@renderer/features/transcript'
import { Button } from '@renderer/kit/controls/Button'
import { useWindowStatus } from '@renderer/services/windowStatus'
import { activeThread } from '../threads/selectors'
import { useChats } from '../useChats'
import './Chat.css'
import { ChatBanner } from './ChatBanner'
import { ChatGreeting } from './ChatGreeting'
import { ChatTranscript } from './ChatTranscript'
import { MessageField } from './MessageField'
import { QueuedMessages } from './QueuedMessages'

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

  return (
    <div className={hasMessages || isUnread ? 'chat-page' : 'chat-page chat-page--empty'}>
      {hasMessages && <ChatTranscript key={key} />}
      {!hasMessages && isUnread && !error && <ChatHistoryLoading />}
      {!hasMessages && !isUnread && <ChatGreeting />}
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
        <QueuedMessages />
        <MessageField key={key} />
      </div>
    </div>
  )
}
