import { type SetStateAction, useCallback } from 'react'
import { useStore } from 'zustand'
import { providedValue } from '@renderer/kit/lib/providedValue'
import type { Drafts } from './createDrafts'

export const [DraftsProvider, useDrafts] = providedValue<Drafts>('the drafts of chats')

/**
 * The draft of a side chat or of a reply, kept until it is sent: for all windows, and through a restart.
 * Empty it once the message was taken. The threads of the main chat bring theirs along.
 */
export function useDraft(
  chat: string,
): [text: string, write: (text: SetStateAction<string>) => void] {
  const drafts = useDrafts()
  const text = useStore(drafts.store, ({ texts }) => texts.get(chat) ?? '')
  const write = useCallback(
    (change: SetStateAction<string>) =>
      drafts.write(chat, typeof change === 'function' ? change(drafts.textOf(chat)) : change),
    [chat, drafts],
  )
  return [text, write]
}
