/*
 * Lists what a turn holds in its queue and lets people remove one message, send it at once as
 * steering, or send the rest after a failed or cancelled answer. It holds no state: the buttons
 * call back into the turn, the row buttons with the id of their message.
 */
import { X } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import type { QueuedMessage } from '../threads/chatThread'
import type { ComposerTurn } from './composerTypes'

/**
 * Falls through on empty strings: the text, else the names as in 'a.png, b.csv', else a general
 * word.
 */
const describe = ({ text, attachments }: QueuedMessage): string =>
  text || attachments.map(({ filename }) => filename).join(', ') || 'Attachments'

/** What waits for the end of the running answer, or for somebody who sends it after a stop. */
export function QueuedMessages({ queue = [], ...turn }: ComposerTurn) {
  // Steering messages are neither listed nor counted: one of them beside two others gives 'Send
  // queued (2)', and alone it leaves no list.
  const waiting = queue.filter(({ isSteering }) => !isSteering)
  if (waiting.length === 0) return null
  return (
    <ul className="queued-messages" aria-label="Queued messages">
      {waiting.map((message) => (
        <li key={message.id}>
          <small>Queued</small>
          <span title={describe(message)}>{describe(message)}</span>
          {turn.canSteer && (
            <Button
              variant="ghost"
              size="xs"
              aria-label={`Send queued message now: ${describe(message)}`}
              title="Send now as steering for the current response"
              onClick={() => turn.onSteerQueued?.(message.id)}
            >
              Send now
            </Button>
          )}
          <IconButton
            variant="borderless"
            size="xs"
            aria-label={`Remove queued message: ${message.text || 'Attachments'}`}
            title="Remove from the queue"
            onClick={() => turn.onRemoveQueued?.(message.id)}
          >
            <X />
          </IconButton>
        </li>
      ))}
      {(turn.status === 'error' || turn.status === 'cancelled') && (
        <li>
          <Button variant="link" onClick={turn.onSendQueued}>
            Send queued ({waiting.length})
          </Button>
        </li>
      )}
    </ul>
  )
}
