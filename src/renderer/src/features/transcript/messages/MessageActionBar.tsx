/*
 * Renders the row under an answer with its time, a copy button, an optional fork button and two
 * rating buttons. The rating is held by the parent: a click only reports the new value through
 * onFeedback, and the pressed button changes once that value comes back as feedback.
 */
import { GitFork, ThumbsDown, ThumbsUp } from 'lucide-react'
import { classNames } from '@renderer/kit/controls/classNames'
import { CopyButton } from '@renderer/kit/controls/CopyButton'
import { MessageAction, WAIT_FOR_ANSWER } from './MessageAction'
import { MessageTimestamp } from './MessageTimestamp'

type AnswerFeedback = 'up' | 'down' | null

interface MessageActionBarProps {
  createdAt?: string
  /** The answer with portable citations; made only when it is copied. */
  copyText: () => string
  feedback: AnswerFeedback
  onFeedback: (feedback: AnswerFeedback) => void
  canFeedback?: boolean
  /** Without it nothing offers to fork. */
  onForkFromHere?: () => void
  /**
   * Matters only together with onForkFromHere. While it is false the fork button stays in the row,
   * disabled with the hint to wait.
   */
  canFork?: boolean
  /** The actions of earlier answers show only with the pointer or the focus. */
  isLatest?: boolean
}

/** What can be done with an answer. */
export function MessageActionBar({
  createdAt,
  copyText,
  feedback,
  onFeedback,
  canFeedback = true,
  onForkFromHere,
  canFork = false,
  isLatest = true,
}: MessageActionBarProps) {
  const rate = (rating: 'up' | 'down') => ({
    'aria-pressed': feedback === rating,
    // Pressing the active thumb again withdraws the rating: with feedback 'up', thumbs up reports
    // null and thumbs down reports 'down'.
    onClick: () => onFeedback(feedback === rating ? null : rating),
  })

  return (
    <div
      className={classNames('message-actions', !isLatest && 'message-actions--quiet')}
      role="group"
      aria-label="Message actions"
    >
      <MessageTimestamp createdAt={createdAt} />
      <CopyButton label="Copy message" text={copyText} />
      {onForkFromHere && (
        <MessageAction
          name="Fork from here"
          disabled={!canFork && WAIT_FOR_ANSWER}
          onClick={onForkFromHere}
        >
          <GitFork />
        </MessageAction>
      )}
      <MessageAction
        name="Thumbs up"
        tooltip="Good response"
        disabled={!canFeedback && WAIT_FOR_ANSWER}
        {...rate('up')}
      >
        <ThumbsUp />
      </MessageAction>
      <MessageAction
        name="Thumbs down"
        tooltip="Bad response"
        disabled={!canFeedback && WAIT_FOR_ANSWER}
        {...rate('down')}
      >
        <ThumbsDown />
      </MessageAction>
    </div>
  )
}
