/*
 * Offers a plain text field with its buttons for the active thread, whose draft lives in the chat
 * store and not in the component. Typing writes the draft back under the thread's key, and Enter
 * and the buttons meet in one function that submits it. A single flag there tells steering from
 * sending or queueing. Whether an answer is running decides which buttons are shown and what they
 * are called.
 */
import { ArrowUp, CornerUpRight, Square } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useStore } from 'zustand'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { activeThread } from '../threads/selectors'
import { useChats } from '../useChats'
import './MessageField.css'

/** Whoever comes back to a draft goes on at its end. */
const placeCaret = (field: HTMLTextAreaElement | null) =>
  field?.setSelectionRange(field.value.length, field.value.length)

/** Enter sends, or queues while an answer is written; with Ctrl the message goes to the running answer. */
export function MessageField() {
  const chat = useChats()
  const key = useStore(chat.store, (state) => activeThread(state).key)
  const text = useStore(chat.store, (state) => activeThread(state).draft)
  const isRunning = useStore(chat.store, (state) => activeThread(state).status === 'streaming')
  const canSteer = useStore(chat.store, (state) => activeThread(state).canSteer)
  // While an answer runs, an empty draft leaves only Stop; text adds Queue, and Steer if the
  // thread allows it. With nothing running, Send stays in place but is disabled until there is
  // more than white space.
  const isEmpty = !text.trim()

  // Text and key come from the same render, so a draft is submitted to the thread it was written
  // in.
  const send = (steers: boolean) => chat.submitChat({ text, key, isFromComposer: true, steers })

  function onKeyDown(event: KeyboardEvent) {
    // Shift+Enter keeps its new line. While an input method is composing, Enter confirms the
    // characters offered and must not send half a word.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Keeps the browser from adding a line break to the draft that is being submitted.
    event.preventDefault()
    // The meta key is Command on a Mac and counts like Ctrl.
    send(event.ctrlKey || event.metaKey)
  }

  // The ref is a function of the module for a reason: React calls a ref again when its identity
  // changes, so one written inline would throw the caret to the end at every keystroke.
  return (
    <div className="message-field">
      <textarea
        ref={placeCaret}
        aria-label="Message"
        placeholder="Ask Loomwell to search or summarize a document…"
        rows={1}
        autoFocus
        value={text}
        onChange={({ target }) => chat.setComposerDraft(key, target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="message-field-actions">
        {isRunning && (
          <span className="message-field-hint">Enter to queue · Ctrl+Enter to steer</span>
        )}
        {isRunning && canSteer && !isEmpty && (
          <IconButton
            variant="borderless"
            aria-label="Steer the running answer"
            title="Steer the running answer"
            onClick={() => send(true)}
          >
            <CornerUpRight />
          </IconButton>
        )}
        {isRunning && (
          <button
            type="button"
            className="round-button round-button--stop"
            aria-label="Stop"
            title="Stop"
            onClick={() => void chat.stopChatGeneration()}
          >
            <Square />
          </button>
        )}
        {(!isRunning || !isEmpty) && (
          <button
            type="button"
            className="round-button"
            aria-label={isRunning ? 'Queue message' : 'Send message'}
            title={isRunning ? 'Queue message' : 'Send message'}
            disabled={isEmpty}
            onClick={() => send(false)}
          >
            <ArrowUp />
          </button>
        )}
      </div>
    </div>
  )
}
