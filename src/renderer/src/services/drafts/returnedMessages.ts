import type { Drafts } from './createDrafts'
import { holdsSent, returnedTexts, sentFrom, type SentText, type StoredText } from './sentMessages'

interface DraftedChat {
  /** Where its draft lies. */
  draft: string
  /** What it holds on the deployment, as far as this window knows. */
  stored: readonly StoredText[]
  /** Names what this window is sending from there. */
  isUnderWay(key: string): boolean
}

/** Finds out what has become of messages whose texts stand in their drafts again. */
export interface ReturnedMessages {
  /**
   * Takes out of the chat's draft what has arrived. `seek` asks the deployment about the others, once for each time
   * that they come back.
   */
  settle(chat: DraftedChat, seek: (message: SentText) => Promise<void>): void
  /** Something in this text from the draft may have arrived, and it will soon be known. */
  isDoubtful(draft: string, text: string): boolean
}

export function createReturnedMessages(drafts: Drafts): ReturnedMessages {
  const sought = new Set<string>()
  const seeking = new Set<string>()
  const sentIn = (draft: string) => sentFrom(drafts.store.getState().texts, draft)
  return {
    settle({ draft, stored, isUnderWay }, seek) {
      const returned = returnedTexts(drafts, draft, stored, isUnderWay)
      for (const { key } of sentIn(draft))
        if (!returned.some((each) => each.key === key)) sought.delete(key)
      for (const message of returned) {
        const { key } = message
        if (sought.has(key)) continue
        sought.add(key)
        if (seeking.has(key)) continue
        seeking.add(key)
        void seek(message).finally(() => seeking.delete(key))
      }
    },
    isDoubtful: (draft, text) =>
      sentIn(draft).some((sent) => seeking.has(sent.key) && holdsSent(text, sent.text)),
  }
}
