/*
 * Lists the active thread's queued messages that are not being steered into the running answer,
 * and passes clicks back to the chat under that thread's key. While an answer streams, each row
 * offers to send its message now; otherwise one button below the list sends the queue.
 */
import { X } from 'lucide-react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { activeThread } from '../threads/selectors'
import { useChats } from '../useChats'

/** What waits for the end of the running answer, or for somebody who sends it after a stop. */
export function QueuedMessages() {
  const chat = useChats()
  const key = useStore(chat.store, (state) => activeThread(state).key)
  const queue = useStore(chat.store, (state) => activeThread(state).queuedMessages)
  const canSteer = useStore(chat.store, (state) => activeThread(state).canSteer)
  const isRunning = useStore(chat.store, (state) => activeThread(state).status === 'streaming')
  // Filtered here and not in the selector, which would return a new array at each call and so look
  // like a change to useStore. Of three queued messages with one steering, two rows remain.
  const waiting = queue.filter(({ isSteering }) => !isSteering)
  // A queue in which all messages are steering shows nothing either, not even the button that
  // sends it.
  if (waiting.length === 0) return null
  return (
    <ul className="queued-messages" aria-label="Queued messages">
      {waiting.map(({ id, text }) => (
        <li key={id}>
          <small>Queued</small>
          <span title={text}>{text}</span>
          {isRunning && (
            <Button
              variant="ghost"
              size="xs"
              disabled={!canSteer}
              onClick={() => chat.steerQueuedMessage(key, id)}
            >
              Send now
            </Button>
          )}
          <IconButton
            variant="borderless"
            size="xs"
            aria-label={`Remove “${text}” from the queue`}
            onClick={() => chat.removeQueuedMessage(key, id)}
          >
            <X />
          </IconButton>
        </li>
      ))}
      {!isRunning && (
        <li className="queued-messages-send">
          <Button variant="link" onClick={() => chat.sendQueuedMessages(key)}>
            Send queued
          </Button>
        </li>
      )}
    </ul>
  )
}
