/*
 * Draws what a person tells a working agent in two stages: while queued, as a bubble with its
 * attachments and a small caption, and once taken up, as a user message that can be neither edited
 * nor acted on.
 */
import { CornerUpRight } from 'lucide-react'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import { messageAttachmentItems } from '../messages/attachmentChips'
import { ChatAttachmentList } from '../messages/AttachmentList'
import { UserMessage } from '../messages/UserMessage'
import { splitWorkflowPromptContext } from '../messages/workflowPrompt'
import './SteeringMessages.css'

/** What a person told the agent while it worked, from where the agent took it up. */
export const SteeringMessage = ({ text }: { text: string }) => (
  <div role="group" aria-label="Steering message">
    <UserMessage text={text} canEdit={false} showActions={false} />
  </div>
)

interface SteerQueuedMessageProps {
  text: string
  attachments?: readonly ChatAttachment[]
}

/** The same before the agent has taken it up. */
export function SteerQueuedMessage({ text: message, attachments }: SteerQueuedMessageProps) {
  // The split separates the text to show from the workflows that the message carries; these go
  // into the same list as the attachments, so passing the raw message on would lose that
  // distinction.
  const { text, workflows } = splitWorkflowPromptContext(message)
  return (
    <div className="queued-steer" role="group" aria-label="Steer queued">
      <div className="queued-steer-bubble">
        <CornerUpRight aria-hidden="true" />
        <div>
          {text}
          <ChatAttachmentList
            items={messageAttachmentItems(attachments, workflows)}
            variant="message"
          />
        </div>
      </div>
      <small>steering</small>
    </div>
  )
}
