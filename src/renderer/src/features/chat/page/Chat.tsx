import { MessageCircle } from 'lucide-react'
import { useStore } from 'zustand'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import type { ChatThreadState } from '../threads/chatSessionTypes'
import { activeChatTitle } from '../threads/selectors'
import { useWindowStatus } from '@renderer/services/windowStatus'
import { useChats } from '../useChats'
import { ComingPage } from '@renderer/kit/pages/ComingPage'
import './Chat.css'

const composerKey = ({ activeChatKey, fallbackComposerChatKey }: ChatThreadState) =>
  activeChatKey ?? fallbackComposerChatKey

const draft = (state: ChatThreadState) => state.chatThreads.get(composerKey(state))?.draft ?? ''

/** Who comes back to a draft goes on where it ends. */
const placeCaret = (field: HTMLTextAreaElement | null) =>
  field?.setSelectionRange(field.value.length, field.value.length)

/** Keeps what people write in each chat. The transcript and the agent's answers follow. */
export function Chat() {
  const chat = useChats()
  const { error } = useWindowStatus()
  const key = useStore(chat.store, composerKey)
  const text = useStore(chat.store, draft)
  const heading = useStore(chat.store, activeChatTitle)

  return (
    <div className="chat-page">
      <ComingPage
        icon={MessageCircle}
        title={heading || 'New chat'}
        promise="Ask an agent that knows your team’s documents, and see what it reads and changes."
        note="Answers are being built. What you write is kept as a draft."
      />
      <div className="chat-composer">
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <textarea
          key={key}
          ref={placeCaret}
          aria-label="Message"
          placeholder="Write a draft"
          autoFocus
          value={text}
          onChange={({ target }) => chat.setComposerDraft(key, target.value)}
        />
      </div>
    </div>
  )
}
