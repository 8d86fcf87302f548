import { uniqueId } from '@shared/ids/uniqueId'
import { type SetStateAction, useEffect, useEffectEvent, useRef } from 'react'
import { useStore } from 'zustand'
import {
  forgetSent,
  hasArrived,
  keepSent,
  type SentText,
  sentFrom,
  takeFromDraft,
} from './sentMessages'
import { useDraft, useDrafts } from './useDraft'

interface ShownConversation {
  /** Names it where several conversations share a draft. */
  conversation?: string
  /** What people have said there; null until that is known. */
  requests: readonly { readonly id: string; readonly text: string }[] | null
  /** The conversation shows what was sent, so that nobody has to read that no answer came. */
  onArrived(): void
}

interface MessageDraft {
  text: string
  write(text: SetStateAction<string>): void
  /** The given function sends the message, and resolves with whether it was taken. */
  send(deliver: (text: string, key: string) => Promise<boolean>): Promise<boolean>
}

/**
 * The draft of a message that stays in its field until the deployment has taken it. When no answer comes, the same
 * text counts once until the conversation shows it: then it goes from the field, and may be said again.
 */
export function useMessageDraft(
  draft: string,
  { conversation, requests, onArrived }: ShownConversation,
): MessageDraft {
  const drafts = useDrafts()
  const [text, write] = useDraft(draft)
  const isRead = useStore(drafts.store, (state) => state.isRead)
  const sent = () =>
    sentFrom(drafts.store.getState().texts, draft).filter(
      (message) => message.conversation === conversation,
    )

  /** Sent before anybody knew what was said there, so that nobody could tell it from an older one. */
  const early = useRef<SentText>(undefined)

  const takeArrived = useEffectEvent(() => {
    const stored = requests?.map((request) => ({ ...request, role: 'user' }))
    for (const message of sent()) {
      if (!stored || !hasArrived(message, stored)) continue
      takeFromDraft(drafts, draft, message)
      onArrived()
    }
  })
  useEffect(() => takeArrived(), [drafts, draft, conversation, requests, isRead])

  async function send(deliver: (text: string, key: string) => Promise<boolean>) {
    const content = text.trim()
    if (!content) return false
    const isSame = (message?: SentText) =>
      message?.text === content && message.conversation === conversation
    const kept = sent().find(isSame)
    const earlier = kept ?? (isSame(early.current) ? early.current : undefined)
    const message: SentText = earlier ?? {
      key: uniqueId(),
      text: content,
      sentAtMs: Date.now(),
      after: requests?.at(-1)?.id,
      conversation,
    }
    for (const other of sentFrom(drafts.store.getState().texts, draft))
      if (other.key !== message.key) forgetSent(drafts, other)
    const isEarly = !kept && (!requests || earlier !== undefined)
    early.current = isEarly ? message : undefined
    if (!isEarly) keepSent(drafts, draft, message)
    const isKept = () => sent().some(({ key }) => key === message.key)
    const wasKept = isKept()
    const isTaken = await deliver(content, message.key)
    if (wasKept && !isKept()) {
      // The conversation has shown it already. What was written since is another message.
      onArrived()
      return true
    }
    if (isTaken) {
      early.current = undefined
      takeFromDraft(drafts, draft, message)
    }
    return isTaken
  }
  return { text, write, send }
}
