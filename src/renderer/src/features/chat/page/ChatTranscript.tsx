import { memo, useContext, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import type { MarkdownMessageProps } from '@renderer/features/markdown'
import {
  type ForkOrigin,
  SteerQueuedMessage,
  latestQuestion,
  type Transcript,
  useFollowEnd,
  useForkOrigin,
} from '@renderer/features/transcript'
import { ChatWindowContext } from '@renderer/services/session/windowBootstrap'
import { useMessageScope } from '../messageActions/messageScope'
import { activeThread, citingConversationId } from '../threads/selectors'
import { useChats } from '../useChats'
import { ChatBanner } from './ChatBanner'
import { MessageRow } from './MessageRow'
import { ScrollToBottom } from './ScrollToBottom'
import { TranscriptEnd } from './TranscriptEnd'
import { useDrawnCount } from './useDrawnCount'

/** So many of the newest messages are there at once; the others follow while nobody sees them. */
const NEWEST = 20

/** What was asked and answered, with its end in view. */
export function ChatTranscript() {
  const chat = useChats()
  const messages = useStore(chat.store, (state) => activeThread(state).messages)
  const queue = useStore(chat.store, (state) => activeThread(state).queuedMessages)
  const isRunning = useStore(chat.store, (state) => activeThread(state).status === 'streaming')
  const markdown = useTranscriptMarkdown()
  const forkOrigin = useShownForkOrigin(messages)
  const steering = queue.filter(({ isSteering }) => isSteering)
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const count = messages.length + steering.length
  const { isAtEnd, scrollToEnd } = useFollowEnd(scroller, content, count)
  const older = messages.slice(0, -NEWEST)
  const drawn = useDrawnCount(older.length)
  const latestQuestionId = latestQuestion(messages)?.id
  const shared = { markdown, forkOrigin, isRunning, latestQuestionId }
  return (
    <div className="chat-transcript">
      <ForkFailure />
      {/* An answer is read out once it is whole; what was there before is not. */}
      <div ref={scroller} className="message-list" aria-live="polite" aria-busy={isRunning}>
        <div ref={content}>
          {drawn > 0 && (
            <div className="older-messages" aria-live="off">
              <Messages {...shared} messages={older.slice(-drawn)} />
            </div>
          )}
          <Messages {...shared} messages={messages.slice(-NEWEST)} isNewest />
          <TranscriptEnd />
          {steering.map(({ id, text, attachments }) => (
            <div key={id} className="message message--user">
              <SteerQueuedMessage text={text} attachments={attachments} />
            </div>
          ))}
        </div>
      </div>
      {!isAtEnd && <ScrollToBottom onClick={scrollToEnd} />}
    </div>
  )
}

/** How the texts of the conversation open what they name. */
function useTranscriptMarkdown(): Partial<MarkdownMessageProps> {
  const { documents } = useMessageScope()
  const id = useStore(useChats().store, citingConversationId)
  return useMemo(() => ({ ...documents.markdown, citationConversationId: id }), [documents, id])
}

/** A window with a single chat cannot lead to the conversation from which it was forked. */
function useShownForkOrigin(messages: Transcript): ForkOrigin | null {
  const conversationId = useStore(useChats().store, (state) => activeThread(state).conversationId)
  const isChatWindow = useContext(ChatWindowContext) !== null
  const hasCopiedAnswer = messages.some(
    (message) =>
      message.kind === 'stored' && message.turnPresentation?.presentation_kind === 'copied',
  )
  return useForkOrigin(conversationId, hasCopiedAnswer && !isChatWindow)
}

function ForkFailure() {
  const conversationId = useStore(useChats().store, (state) => activeThread(state).conversationId)
  const hasFailed = useStore(
    useMessageScope().actions.store,
    ({ failedForkOf }) => failedForkOf !== null && failedForkOf === conversationId,
  )
  return hasFailed && <ChatBanner message="Could not fork this chat. Please try again." />
}

interface MessagesProps {
  messages: Transcript
  markdown: Partial<MarkdownMessageProps>
  forkOrigin: ForkOrigin | null
  latestQuestionId?: string
  isRunning: boolean
  /** The last of them is the last of all. */
  isNewest?: boolean
}

const Messages = memo(
  function Messages({ messages, forkOrigin, latestQuestionId, isNewest, ...row }: MessagesProps) {
    const keys = messageKeys(messages)
    return messages.map((message, index) => (
      <MessageRow
        key={keys[index]}
        {...row}
        message={message}
        forkOrigin={forkOrigin?.anchorMessageId === message.id ? forkOrigin : undefined}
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
    before.markdown === now.markdown &&
    before.forkOrigin === now.forkOrigin &&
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
