import { ArrowDown } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { MarkdownMessageProps } from '@renderer/features/markdown'
import { SteerQueuedMessage, latestQuestion, useFollowEnd } from '@renderer/features/transcript'
import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { useWaitingProposals } from '../approvals/useWaitingProposals'
import { useMessageScope } from '../messageActions/messageScope'
import { activeThread, citingConversationId } from '../threads/selectors'
import { useChats } from '../useChats'
import { ChatBanner } from './ChatBanner'
import { composerField, focusComposer } from './focusComposer'
import { Messages, useShownForkOrigin } from './Messages'
import { TranscriptEnd } from './TranscriptEnd'

/** So many of the newest messages are there at once; the others follow while nobody sees them. */
const NEWEST = 20

/** What was asked and answered, with its end in view. */
export function ChatTranscript() {
  const chat = useChats()
  const messages = useStore(chat.store, (state) => activeThread(state).messages)
  const queue = useStore(chat.store, (state) => activeThread(state).queuedMessages)
  const isRunning = useStore(chat.store, (state) => activeThread(state).status === 'streaming')
  const markdown = useTranscriptMarkdown()
  const conversationId = useStore(chat.store, (state) => activeThread(state).conversationId)
  const forkOrigin = useShownForkOrigin(messages, conversationId)
  const steering = queue.filter(({ isSteering }) => isSteering)
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const count = messages.length + steering.length
  const { isAtEnd, scrollToEnd } = useFollowEnd(scroller, content, count, composerField)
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
  return useMemo(
    () => ({ ...documents.markdown, citationConversationId: id, renderImageLinks: true }),
    [documents, id],
  )
}

function ForkFailure() {
  const conversationId = useStore(useChats().store, (state) => activeThread(state).conversationId)
  const hasFailed = useStore(
    useMessageScope().actions.store,
    ({ failedForkOf }) => failedForkOf !== null && failedForkOf === conversationId,
  )
  return hasFailed && <ChatBanner message="Could not fork this chat. Please try again." />
}

/** Leads back to the end. A dot says that an agent waits there for the person. */
function ScrollToBottom({ onClick }: { onClick: () => void }) {
  const isWaitedFor = useWaitingProposals().inMessages.length > 0
  return (
    <button
      type="button"
      className="scroll-to-bottom"
      aria-label="Scroll to bottom"
      aria-description={isWaitedFor ? 'An approval is waiting there' : undefined}
      title="Scroll to bottom"
      onClick={() => {
        // It goes as soon as the end is there.
        focusComposer()
        onClick()
      }}
    >
      <ArrowDown />
      {isWaitedFor && <i aria-hidden="true" />}
    </button>
  )
}

const PER_FRAME = 5

/** How many of the older messages are drawn by now: a few more with each frame, until all are there. */
function useDrawnCount(total: number): number {
  const [drawn, setDrawn] = useState(0)
  useEffect(
    () =>
      drawn < total
        ? nextFrame(() => setDrawn((now) => Math.min(total, now + PER_FRAME)))
        : undefined,
    [drawn, total],
  )
  return Math.min(drawn, total)
}
