/*
 * Renders a stored message by its role: a rule or paragraph for the system, an answer with
 * optional suggestions for the assistant, and a card or plain message for the rest. Replying is
 * left to the onSuggestion callback, without which no suggestions appear.
 */
import { memo, useMemo } from 'react'
import { OriginCard, QuickActions } from '@renderer/features/chat'
import type { WikiLinkClick } from '@renderer/features/markdown'
import {
  AgentMessage,
  type StoredMessage,
  SystemRule,
  systemRuleLabel,
  UserMessage,
} from '@renderer/features/transcript'

interface PreviewMessageProps {
  message: StoredMessage
  onWikiLinkClick: WikiLinkClick
  /** Absent while nobody can reply. */
  onSuggestion?: (text: string) => Promise<boolean>
}

/** One message of a conversation that is only read. */
export function PreviewMessage({ message, onWikiLinkClick, onSuggestion }: PreviewMessageProps) {
  const { role, text, origin, attachments, createdAt, quickActions } = message
  if (role === 'system') {
    const label = systemRuleLabel(text)
    return (
      <div className="inbox-message inbox-message--system">
        {label ? <SystemRule label={label} /> : <p>{text}</p>}
      </div>
    )
  }
  if (role === 'assistant')
    return (
      <div className="inbox-message inbox-message--assistant">
        <Answer message={message} onWikiLinkClick={onWikiLinkClick} />
        {onSuggestion && (
          <QuickActions
            label="Suggested follow-ups"
            actions={quickActions}
            onSubmit={(action) => {
              // Reports true at once instead of waiting for the promise, so whether the reply was
              // really taken is for the owner of onSuggestion to show.
              void onSuggestion(action)
              return true
            }}
          />
        )}
      </div>
    )
  return (
    <div className="inbox-message inbox-message--user">
      {origin === 'schedule' || origin === 'workflow_result' ? (
        <OriginCard message={message} />
      ) : (
        <UserMessage
          text={text}
          attachments={attachments}
          createdAt={createdAt}
          canEdit={false}
          isLatest={false}
        />
      )}
    </div>
  )
}

/**
 * Takes only the message and the link handler. ConversationPreview passes a new onSuggestion on
 * each render, even while somebody types, and leaving it out lets memo skip answers whose own
 * props are unchanged.
 */
const Answer = memo(function Answer({
  message,
  onWikiLinkClick,
}: Pick<PreviewMessageProps, 'message' | 'onWikiLinkClick'>) {
  const markdown = useMemo(() => ({ onWikiLinkClick, renderImageLinks: true }), [onWikiLinkClick])
  return (
    <AgentMessage
      message={message}
      markdown={markdown}
      fileActions={{ onOpen: ({ path }, event) => onWikiLinkClick(path, event) }}
    />
  )
})
