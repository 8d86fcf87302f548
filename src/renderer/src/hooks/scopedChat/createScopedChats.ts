import { createScopedChatSession } from './createScopedChatSession'
import type { ScopedChatPorts, ScopedChatSession } from './scopedChatTypes'

/** The side chats of one session. They stay while their views come and go. */
export interface ScopedChats {
  /** The chat beside the document, folder or agent with this path. */
  getOrCreateScopedChatSession(path: string): ScopedChatSession
}

export function createScopedChats(ports: ScopedChatPorts): ScopedChats {
  const sessions = new Map<string, ScopedChatSession>()
  return {
    getOrCreateScopedChatSession(path) {
      const known = sessions.get(path) ?? createScopedChatSession(path, ports)
      sessions.set(path, known)
      return known
    },
  }
}
