/*
 * Turns a run of messages into rows and finds out where a forked conversation parts from its
 * parent. The origin is read once for the whole transcript and handed to the one row whose id is
 * its anchor. The list is memoised with a comparison of its own, because its caller cuts a new
 * array at every render even when the messages in it are the same.
 */
import { memo, useContext } from 'react'
import type { MarkdownMessageProps } from '@renderer/features/markdown'
import { type ForkOrigin, readForkOrigin, type Transcript } from '@renderer/features/transcript'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { useConnection } from '@renderer/services/session/connection'
import { ChatWindowContext } from '@renderer/services/session/windowBootstrap'
import { useResource } from '@renderer/services/reading/useResource'
import { MessageRow } from './MessageRow'

/** A window with a single chat cannot lead to the conversation from which it was forked. */
export function useShownForkOrigin(
  messages: Transcript,
  conversationId: string | null,
): ForkOrigin | null {
  const connection = useConnection()
  const isChatWindow = useContext(ChatWindowContext) !== null
  // A copied answer is the sign of a fork, so conversations without one cost no request.
  const hasCopiedAnswer = messages.some(
    (message) =>
      message.kind === 'stored' && message.turnPresentation?.presentation_kind === 'copied',
  )
  const isShown = conversationId !== null && hasCopiedAnswer && !isChatWindow
  // Null in place of a reader means there is nothing to read; the key ties the result to its
  // conversation.
  const { data } = useResource(
    connection && isShown
      ? (signal) => readForkOrigin(createChatClient(connection.transport), conversationId, signal)
      : null,
    { key: conversationId, isFixed: true },
  )
  return data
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

/**
 * Compares message by message, since the arrays are new each time. While an answer grows, only the
 * group that holds it differs. A further prop takes effect on its own only if it is compared here
 * too.
 */
export const Messages = memo(
  function Messages({ messages, forkOrigin, latestQuestionId, isNewest, ...row }: MessagesProps) {
    // Worked out for the whole run at once, as a key depends on the messages before it.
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
  // Two messages of one turn must not share a key. Answers a and b of turn t1 get the keys t1 and
  // b: the first takes the turn, the second falls back to its own id.
  const used = new Set<string>()
  return messages.map(({ id, role, ...message }) => {
    // User messages keep their own id, so a question does not take the turn's key from its answer.
    const turnId = role === 'assistant' && 'turnId' in message ? message.turnId : null
    const key = turnId && !used.has(turnId) ? turnId : id
    used.add(key)
    return key
  })
}
