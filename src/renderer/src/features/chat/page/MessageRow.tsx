import { memo } from 'react'
import { useStore } from 'zustand'
import { copyableChatText } from '@renderer/features/markdown'
import {
  AgentMessage,
  type ChatMessage,
  type LiveAnswer,
  MessageActionBar,
  type StoredMessage,
  SystemRule,
  systemRuleLabel,
  UserMessage,
} from '@renderer/features/transcript'
import { thinkingVisibility } from '../thinkingVisibility'
import type { MessageActions, Rating } from './useMessageActions'

interface MessageRowProps {
  message: ChatMessage
  actions: MessageActions
  /** What a person has just chosen; undefined leaves the stored rating. */
  rating?: Rating
  isLatest: boolean
  isRunning: boolean
}

/** One message of the transcript; only a message that changes is drawn again. */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { message, actions } = props
  if (message.role === 'system') return <SystemNotice text={message.text} />
  if (message.kind === 'live') return <GrowingAnswer message={message} actions={actions} />
  if (message.kind === 'stored' && message.role === 'assistant')
    return (
      <div className="message message--assistant">
        <AgentMessage message={message} markdown={actions.markdown}>
          <AnswerActions {...props} message={message} />
        </AgentMessage>
      </div>
    )
  return (
    <div className="message message--user">
      <Question {...props} message={message} />
    </div>
  )
})

function GrowingAnswer({
  message,
  actions,
}: Pick<MessageRowProps, 'actions'> & { message: LiveAnswer }) {
  return (
    <div className="message message--assistant">
      <AgentMessage
        message={message}
        markdown={actions.markdown}
        showReasoning={useStore(thinkingVisibility)}
      />
    </div>
  )
}

function SystemNotice({ text }: { text: string }) {
  const label = systemRuleLabel(text)
  return (
    <div className="message message--system">
      {label ? <SystemRule label={label} /> : <p className="system-notice">{text}</p>}
    </div>
  )
}

function AnswerActions({
  message,
  actions,
  rating = message.feedback ?? null,
  isLatest,
  isRunning,
}: MessageRowProps & { message: StoredMessage }) {
  const { id, text, sources, createdAt, checkpointForksSupported, turnPresentation } = message
  const checkpoint = checkpointForksSupported && turnPresentation?.assistant_message_id
  return (
    <MessageActionBar
      createdAt={createdAt}
      copyText={() => copyableChatText(text, sources)}
      feedback={rating}
      onFeedback={(chosen) => actions.rate(id, chosen)}
      canFeedback={!isRunning}
      onForkFromHere={checkpoint ? () => void actions.fork(checkpoint) : undefined}
      canFork={!isRunning}
      isLatest={isLatest}
    />
  )
}

function Question({
  message,
  actions,
  isLatest,
  isRunning,
}: MessageRowProps & { message: Exclude<ChatMessage, { kind: 'live' }> }) {
  if (message.kind === 'sent') {
    const { text, attachments, sentAtMs } = message
    const createdAt = new Date(sentAtMs).toISOString()
    return (
      <UserMessage text={text} attachments={attachments} createdAt={createdAt} canEdit={false} />
    )
  }
  const { text, attachments, createdAt, inputKind, forksSupported, turnPresentation } = message
  const checkpoint = forksSupported && inputKind !== 'voice' && turnPresentation?.user_message_id
  return (
    <UserMessage
      text={text}
      attachments={attachments}
      createdAt={createdAt}
      canEdit={Boolean(checkpoint) && !isRunning}
      isLatest={isLatest}
      editLabel={forksSupported ? 'Edit and fork' : 'Edit message'}
      onEdit={(edited) => (checkpoint ? actions.fork(checkpoint, edited) : false)}
    />
  )
}
