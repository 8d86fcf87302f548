import { createContext, useContext } from 'react'
import type { ChatWindowBootstrap, DocumentWindowBootstrap } from '@shared/bridge'

/** What a window shows that holds a single conversation; null in every other window. */
export const ChatWindowContext = createContext<ChatWindowBootstrap | null>(null)

/** The same for a window that holds a single document. */
export const DocumentWindowContext = createContext<DocumentWindowBootstrap | null>(null)

/** The others leave to it what is said once, or concerns more than the one thing that they show. */
export function useIsMainWindow(): boolean {
  const chat = useContext(ChatWindowContext)
  const document = useContext(DocumentWindowContext)
  return chat === null && document === null
}
