import { createContext } from 'react'
import type { ChatWindowBootstrap, DocumentWindowBootstrap } from '@shared/bridge'

/** What a window shows that holds a single conversation; null in every other window. */
export const ChatWindowContext = createContext<ChatWindowBootstrap | null>(null)

/** The same for a window that holds a single document. */
export const DocumentWindowContext = createContext<DocumentWindowBootstrap | null>(null)
