/*
 * Draws the messages of the active thread in a scrolling list, followed by its end and the
 * steering messages that the running turn has not taken. The messages are cut into groups of fixed
 * position, so that a growing answer redraws its own group and the browser can skip those out of
 * view. What the rows share is gathered once here and compared by identity further down, which is
 * why the Markdown options are memoised. Following the end is left to a hook that watches the
 * scroller and its content, and its answer decides whether the button back to the end is shown.
 */
import { ArrowDown } from 'lucide-react'
import { useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import type { MarkdownMessageProps } from '@renderer/features/markdown'
import {
  type Transcript,
  latestQuestion,
  SpokenAnswer,
  spokenStatus,
  useFollowEnd,
} from '@renderer/features/transcript'
import { classNames } from '@renderer/kit/controls/classNames'
import { useWaitingProposals } from '../approvals/useWaitingProposals'
import { composerField, focusComposer } from '../composer/composerField'
import { ForkFailure } from '../messageActions/ForkFailure'
import { useMessageScope } from '../messageActions/messageScope'
import { activeThread, citingConversationId } from '../threads/selectors'
import { useChats } from '../useChats'
import { Messages, useShownForkOrigin } from './Messages'
import { MessagesOnTheirWay } from './MessagesOnTheirWay'
import { TranscriptEnd } from './TranscriptEnd'
import { useFirstDrawn } from './useFirstDrawn'

/** The browser passes over what is out of view by whole groups; a message never changes its group. */
const GROUP_SIZE = 6

/** What was asked and answered, with its end in view. */
export function ChatTranscript() {
  const chat = useChats()
  const messages = useStore(chat.store, (state) => activeThread(state).messages)
  const queue = useStore(chat.store, (state) => activeThread(state).queuedMessages)
  const isRunning = useStore(chat.store, (state) => activeThread(state).status === 'streaming')
  const markdown = useTranscriptMarkdown()
  const conversationId = useStore(chat.store, (state) => activeThread(state).conversationId)
  const forkOrigin = useShownForkOrigin(messages, conversationId)
  // The other queued messages are not drawn in this list.
  const steering = queue.filter(({ isSteering }) => isSteering)
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  // Counts what is drawn from both sources, so a steering message is noticed like any other: 10
  // messages and 2 steering ones make 12.
  const count = messages.length + steering.length
  const { isAtEnd, scrollToEnd } = useFollowEnd(scroller, content, count, composerField)
  // An index into messages: what stands before it is left out of the drawing altogether, unlike a
  // group that is passed over, which stays in the document.
  const firstDrawn = useFirstDrawn(messages)
  const latestQuestionId = latestQuestion(messages)?.id
  const shared = { markdown, forkOrigin, isRunning, latestQuestionId }
  return (
    <div className="chat-transcript">
      <ForkFailure conversationId={conversationId} />
      <div ref={scroller} className="message-list" aria-live="polite">
        <SpokenAnswer status={isRunning && spokenStatus(messages)} transcript={content} />
        <div ref={content} aria-live="off">
          {groupsOf(messages, firstDrawn).map(({ at, drawn, isNewest, isPassedOver }) => (
            <div
              key={at}
              className={classNames('message-group', isPassedOver && 'message-group--passed-over')}
            >
              <Messages {...shared} messages={drawn} isNewest={isNewest} />
            </div>
          ))}
          <TranscriptEnd />
          <MessagesOnTheirWay steering={steering} />
        </div>
      </div>
      {!isAtEnd && <ScrollToBottom onClick={scrollToEnd} />}
    </div>
  )
}

/**
 * Cuts the messages from firstDrawn on into groups of six. With 30 messages and firstDrawn 8 the
 * groups begin at 6, 12, 18 and 24: the first holds only 8 to 11, the last is the newest, and only
 * the one at 18 is passed over, as it is not the newest and begins at or after 14. No messages
 * give no groups.
 */
function groupsOf(messages: Transcript, firstDrawn: number) {
  const groups: {
    at: number
    drawn: Transcript
    isNewest: boolean
    isPassedOver: boolean
  }[] = []
  // Rounded down to a multiple of the group size, so that borders are counted from the first
  // message and not from the first drawn one. When firstDrawn moves from 8 to 2, the group at 12
  // keeps its key and its messages.
  const first = Math.floor(firstDrawn / GROUP_SIZE) * GROUP_SIZE
  for (let at = first; at < messages.length; at += GROUP_SIZE) {
    const end = at + GROUP_SIZE
    // The lower bound matters for the first group alone, which may begin before the first drawn
    // message.
    const drawn = messages.slice(Math.max(at, firstDrawn), end)
    const isNewest = end >= messages.length
    // Only once it stood there whole: the browser keeps its height, so that nothing jumps when it is reached.
    groups.push({ at, drawn, isNewest, isPassedOver: !isNewest && at >= firstDrawn + GROUP_SIZE })
  }
  return groups
}

/** How the texts of the conversation open what they name. */
function useTranscriptMarkdown(): Partial<MarkdownMessageProps> {
  // The result stays one object until the documents or the conversation change. Messages compares
  // it by identity, so a new object at each render would redraw every group.
  const { documents } = useMessageScope()
  const id = useStore(useChats().store, citingConversationId)
  return useMemo(
    () => ({ ...documents.markdown, citationConversationId: id, renderImageLinks: true }),
    [documents, id],
  )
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
        // The focus has left the button by now. A button removed while it has the focus would
        // leave the keyboard without a place.
        onClick()
      }}
    >
      <ArrowDown />
      {isWaitedFor && <i aria-hidden="true" />}
    </button>
  )
}
