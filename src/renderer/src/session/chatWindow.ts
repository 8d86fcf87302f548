import { createContext } from 'react'
import type { ChatWindowBootstrap } from '@shared/bridge'

/** What a window shows that holds a single conversation; null in every other window. */
export const ChatWindowContext = createContext<ChatWindowBootstrap | null>(null)
