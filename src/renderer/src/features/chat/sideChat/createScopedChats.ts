import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import { createScopedChatSession } from './createScopedChatSession'
import type { ScopedChatPorts, ScopedChatSession } from './scopedChatTypes'

/** The side chats of one session. They stay while their views come and go. */
export interface ScopedChats {
  /** The chat beside the document, folder or agent with this path. */
  getOrCreateScopedChatSession(path: string): ScopedChatSession
}

export function createScopedChats(
  connection: Connection,
  display: Pick<ScopedChatPorts, 'nextFrame'> = { nextFrame },
): ScopedChats {
  const ports: ScopedChatPorts = {
    ...connection,
    ...display,
    client: createChatClient(connection.transport),
  }
  const sessions = new Map<string, ScopedChatSession>()
  return {
    getOrCreateScopedChatSession(path) {
      const known = sessions.get(path) ?? createScopedChatSession(path, ports)
      sessions.set(path, known)
      return known
    },
  }
}
