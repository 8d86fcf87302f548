/*
 * Shows a sent prompt as a bubble with attachments and actions, and swaps the bubble for an editor
 * while somebody edits it. The message is split into its text and a workflow suffix: the bubble,
 * the copy button and the editor get the text alone, and the suffix is joined on again when an
 * edit is submitted. Long text is folded by its measured height, not by its number of characters.
 */
import { Pencil } from 'lucide-react'
import { useEffect, useId, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { CopyButton } from '@renderer/kit/controls/CopyButton'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import { messageAttachmentItems } from './attachmentChips'
import { ChatAttachmentList } from './AttachmentList'
import { MessageAction, WAIT_FOR_ANSWER } from './MessageAction'
import { MessageTimestamp } from './MessageTimestamp'
import { PromptEditor, type EditHandler, type KeptEdit } from './PromptEditor'
import './UserMessage.css'
import { splitWorkflowPromptContext } from './workflowPrompt'

const COLLAPSED_MESSAGE_MAX_HEIGHT = 300

interface UserMessageProps {
  /** As it was sent, with the workflow references at its end. */
  text: string
  createdAt?: string
  attachments?: readonly ChatAttachment[]
  /** Gets the new text with the same references. The editor stays open when it returns false or fails. */
  onEdit?: EditHandler
  /**
   * Comes from outside, so an unfinished edit can outlast this component.
   */
  keptEdit?: KeptEdit
  canEdit: boolean
  isLatest?: boolean
  editLabel?: string
  showActions?: boolean
}

/** What a person asked, with what they attached. */
export function UserMessage({
  text: message,
  createdAt,
  attachments,
  onEdit,
  keptEdit,
  canEdit,
  isLatest = true,
  editLabel = 'Edit message',
  showActions = true,
}: UserMessageProps) {
  const { text, suffix, workflows } = useMemo(() => splitWorkflowPromptContext(message), [message])
  const [isEditing, setIsEditing] = useState(false)
  const editButton = useRef<HTMLButtonElement>(null)
  // Tells the end of an edit from the first render. Without it, a message would take the focus as
  // soon as it appears.
  const wasEditing = useRef(false)
  const items = messageAttachmentItems(attachments, workflows)
  // Used only while canEdit is false.
  const editHint = isLatest ? WAIT_FOR_ANSWER : 'Only the most recent message can be edited.'

  useEffect(() => {
    // The edit button is not rendered during an edit, so it can take the focus only after the
    // bubble is back.
    if (wasEditing.current && !isEditing) editButton.current?.focus()
    wasEditing.current = isEditing
  }, [isEditing])

  // Attachments show beside the editor only if the prompt refers to workflows; the list then holds
  // its files as well.
  if (isEditing)
    return (
      <div className="user-message user-message--editing">
        <PromptEditor
          label={editLabel}
          text={text}
          kept={keptEdit}
          onSubmit={(edited) => onEdit?.(edited + suffix)}
          onClose={() => setIsEditing(false)}
        >
          {workflows.length > 0 && <ChatAttachmentList items={items} variant="message" />}
        </PromptEditor>
      </div>
    )
  // The text is also the key of its block, so a changed prompt starts folded and is measured
  // afresh.
  return (
    <div className="user-message">
      <div className="user-bubble">
        <CollapsibleText key={text} text={text} />
        <ChatAttachmentList items={items} variant="message" />
      </div>
      {showActions && (
        <div
          className="message-actions message-actions--quiet"
          role="group"
          aria-label="Message actions"
        >
          <MessageTimestamp createdAt={createdAt} />
          <CopyButton label="Copy message" text={text} />
          <MessageAction
            ref={editButton}
            name={editLabel}
            disabled={!canEdit && editHint}
            onClick={() => setIsEditing(true)}
          >
            <Pencil />
          </MessageAction>
        </div>
      )}
    </div>
  )
}

/** Plain text that shows its beginning only when it is long. */
function CollapsibleText({ text }: { text: string }) {
  const id = useId()
  // The inner element, whose height has no limit. The outer one is capped at 300 pixels while
  // folded, so it couldn't tell long text from short.
  const content = useRef<HTMLDivElement>(null)
  const [isLong, setIsLong] = useState(false)
  const [isExpanded, setIsExpanded] = useState(false)

  useEffect(() => {
    const element = content.current
    if (!element) return
    // Comes before the page is painted. Whoever measures earlier has it laid out for every message.
    const observer = new ResizeObserver(() =>
      flushSync(() => setIsLong(element.offsetHeight > COLLAPSED_MESSAGE_MAX_HEIGHT)),
    )
    // The observer reports once at the start and again on each resize: text that is 280 pixels
    // high in a wide window and 340 in a narrow one gains its button.
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  // Must stay below the hooks, because React needs them in the same order on each render.
  if (!text) return null
  return (
    <>
      <div
        id={id}
        className={classNames(
          'user-bubble-text',
          isLong && !isExpanded && 'user-bubble-text--collapsed',
        )}
        style={{ maxHeight: isExpanded ? undefined : COLLAPSED_MESSAGE_MAX_HEIGHT }}
      >
        <div ref={content}>{text}</div>
      </div>
      {isLong && (
        <Button
          variant="link"
          aria-controls={id}
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {isExpanded ? 'Show less' : 'Read more'}
        </Button>
      )}
    </>
  )
}
