import { ArrowDown } from 'lucide-react'
import { memo, useRef } from 'react'
import { useStore } from 'zustand'
import {
  SteerQueuedMessage,
  latestQuestion,
  type Transcript,
  useFollowEnd,
} from '@renderer/features/transcript'
import { activeThread } from '../threads/selectors'
import { useChats } from '../useChats'
import { ChatBanner } from './ChatBanner'
import { MessageRow } from './MessageRow'
import { useDrawnCount } from './useDrawnCount'
import { type MessageActions, type Rating, useMessageActions } from './useMessageActions'

/** So many of the newest messages are there at once; the others follow while nobody sees them. */
const NEWEST = 20

/** What was asked and answered, with its end in view. */
export function ChatTranscript() {
  const chat = useChats()
  const messages = useStore(chat.store, (state) => activeThread(state).messages)
  const queue = useStore(chat.store, (state) => activeThread(state).queuedMessages)
  const isRunning = useStore(chat.store, (state) => activeThread(state).status === 'streaming')
  const conversationId = useStore(chat.store, (state) => activeThread(state).conversationId)
  const { forkError, ...row } = useMessageActions(conversationId)
  const steering = queue.filter(({ isSteering }) => isSteering)
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const count = messages.length + steering.length
  const { isAtEnd, scrollToEnd } = useFollowEnd(scroller, content, count)
  const older = messages.slice(0, -NEWEST)
  const drawn = useDrawnCount(older.length)
  const shared = { ...row, isRunning, latestQuestionId: latestQuestion(messages)?.id }
  return (
    <div className="chat-transcript">
      {forkError && <ChatBanner message={forkError} />}
      <div ref={scroller} className="message-list">
        <div ref={content}>
          {drawn > 0 && (
            <div className="older-messages">
              <Messages {...shared} messages={older.slice(-drawn)} />
            </div>
          )}
          <Messages {...shared} messages={messages.slice(-NEWEST)} isNewest />
          {steering.map(({ id, text, attachments }) => (
            <div key={id} className="message message--user">
              <SteerQueuedMessage text={text} attachments={attachments} />
            </div>
          ))}
        </div>
      </div>
      {!isAtEnd && (
        <button
          type="button"
          className="scroll-to-bottom"
          aria-label="Scroll to bottom"
          title="Scroll to bottom"
          onClick={scrollToEnd}
        >
          <ArrowDown />
        </button>
      )}
    </div>
  )
}

interface MessagesProps {
  messages: Transcript
  actions: MessageActions
  ratings: ReadonlyMap<string, Rating>
  latestQuestionId?: string
  isRunning: boolean
  /** The last of them is the last of all. */
  isNewest?: boolean
}

const Messages = memo(
  function Messages({ messages, ratings, latestQuestionId, isNewest, ...row }: MessagesProps) {
    const keys = messageKeys(messages)
    return messages.map((message, index) => (
      <MessageRow
        key={keys[index]}
        {...row}
        message={message}
        rating={ratings.get(message.id)}
        isLatest={
          message.role === 'user'
            ? message.id === latestQuestionId
            : isNewest === true && index === messages.length - 1
        }
      />
    ))
  },
  (before, now) =>
    before.messages.length === now.messages.length &&
    before.messages.every((message, index) => message === now.messages[index]) &&
    before.actions === now.actions &&
    before.ratings === now.ratings &&
    before.isRunning === now.isRunning &&
    before.latestQuestionId === now.latestQuestionId,
)

/** An answer keeps the key of its turn when the stored one takes its place: then none of it is drawn again. */
function messageKeys(messages: Transcript): string[] {
  const used = new Set<string>()
  return messages.map(({ id, role, ...message }) => {
    const turnId = role === 'assistant' && 'turnId' in message ? message.turnId : null
    const key = turnId && !used.has(turnId) ? turnId : id
    used.add(key)
    return key
  })
}
