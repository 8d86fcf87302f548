import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { createScopedChatSession } from './createScopedChatSession'
import type { ScopedChatPorts, ScopedChatSession } from './scopedChatTypes'
import { withDraft } from './withDraft'

/** The side chats of one session. They stay while their views come and go. */
export interface ScopedChats {
  /** The chat beside the document, folder or agent with this path. */
  getOrCreateScopedChatSession(path: string): ScopedChatSession
}

export function createScopedChats(
  connection: Connection,
  { drafts, ...display }: ScopedChatOptions = { nextFrame },
): ScopedChats {
  const ports: ScopedChatPorts = {
    ...connection,
    ...display,
    client: createChatClient(connection.transport),
  }
  const sessions = new Map<string, ScopedChatSession>()
  return {
    getOrCreateScopedChatSession(path) {
      const known = sessions.get(path)
      if (known) return known
      const session = createScopedChatSession(path, ports)
      const made = drafts
        ? withDraft(session, { connection, drafts, key: draftKeyOf(path) })
        : session
      sessions.set(path, made)
      return made
    },
  }
}

interface ScopedChatOptions extends Pick<ScopedChatPorts, 'nextFrame'> {
  /** Without them, what was not taken is gone with the window. */
  drafts?: Drafts
}

/** The draft of the chat about a document. */
export const draftKeyOf = (path: string): string => `document:${path}`
