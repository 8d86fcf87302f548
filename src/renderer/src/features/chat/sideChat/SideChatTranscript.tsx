/*
 * Renders a side chat's messages in a scrolling list that follows its end, with a button for the
 * next older page. The inner component is keyed by the conversation id, so another conversation
 * starts with fresh refs and a fresh first message id. That id tells older pages, loaded in front
 * of it, from messages that arrive at the end.
 */
import { useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import {
  latestQuestion,
  SpokenAnswer,
  spokenStatus,
  SystemRule,
  useFollowEnd,
} from '@renderer/features/transcript'
import { Button } from '@renderer/kit/controls/Button'
import { isCompactionRunning } from '../compactionState'
import { sideChatField } from '../composer/composerField'
import { ForkFailure } from '../messageActions/ForkFailure'
import { useMessageScope } from '../messageActions/messageScope'
import { Messages, useShownForkOrigin } from '../page/Messages'
import { MessagesOnTheirWay } from '../page/MessagesOnTheirWay'
import type { ScopedChatSession } from './scopedChatTypes'

/** The newest messages of a side chat; older ones come on demand, in front of them. */
export function SideChatTranscript({ chat }: { chat: ScopedChatSession }) {
  const conversationId = useStore(chat.store, (state) => state.conversationId)
  // The key also changes when a chat without a conversation gets its first id, which mounts the
  // list anew.
  return <ConversationMessages key={conversationId} chat={chat} />
}

function ConversationMessages({ chat }: { chat: ScopedChatSession }) {
  const { documents } = useMessageScope()
  const {
    conversationId,
    messages,
    messagesNextCursor,
    isLoadingMoreMessages,
    isStreaming,
    steering,
    compactionState,
  } = useStore(chat.store)
  const markdown = useMemo(() => ({ ...documents.markdown }), [documents])
  const forkOrigin = useShownForkOrigin(messages, conversationId)
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  // Older messages are none that somebody waits for, so that they don't lead to the end.
  const [firstId] = useState(messages[0]?.id)
  // If m6 was first at mount and five messages were loaded in front of it, its index and so the
  // result is 5. A list that was empty at mount, or a first message that has gone, gives -1, which
  // becomes 0.
  const older = Math.max(
    0,
    messages.findIndex(({ id }) => id === firstId),
  )
  // Five messages at mount count as 5, and after five older ones as 10 - 5, still 5. A new message
  // or a steering text raises the count.
  useFollowEnd(scroller, content, messages.length + steering.length - older, sideChatField)

  function loadMore() {
    // The browser keeps what is in view in its place, but not at the very top.
    const list = scroller.current
    if (list?.scrollTop === 0) list.scrollTop = 1
    // A click during a load does nothing more, since loadMoreMessages returns early while
    // isLoadingMoreMessages is set.
    void chat.loadMoreMessages()
  }

  return (
    <div className="chat-transcript">
      <ForkFailure conversationId={conversationId} />
      <div ref={scroller} className="message-list" aria-live="polite">
        <SpokenAnswer status={isStreaming && spokenStatus(messages)} transcript={content} />
        <div ref={content} aria-live="off">
          {messagesNextCursor && (
            <div className="side-chat-more">
              <Button
                variant="link"
                waiting={isLoadingMoreMessages}
                aria-busy={isLoadingMoreMessages}
                onClick={loadMore}
              >
                Load more messages
              </Button>
            </div>
          )}
          <Messages
            messages={messages}
            markdown={markdown}
            forkOrigin={forkOrigin}
            latestQuestionId={latestQuestion(messages)?.id}
            isRunning={isStreaming}
            isNewest
          />
          <MessagesOnTheirWay steering={steering} />
          {isCompactionRunning(compactionState) && (
            <div className="message message--system" role="status">
              <SystemRule label="Compacting conversation" pulse />
            </div>
          )}
        </div>
      </div>
    </div>
  )
}
