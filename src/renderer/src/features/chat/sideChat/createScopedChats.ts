import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { createChatStreamReads, createChatStreams } from '@renderer/services/chatStream'
import type { ChatDesktop } from '@renderer/services/chatStream/desktop'
import { createChatClient } from '@renderer/services/loomwell/chats/client'
import type { SocketPlatform } from '@renderer/services/sockets/socket'
import type { Connection } from '@renderer/services/session/connection'
import { createScopedChatSession } from './createScopedChatSession'
import type { ScopedChatPorts, ScopedChatSession } from './scopedChatTypes'

/** The side chats of one session. They stay while their views come and go. */
export interface ScopedChats {
  /** The chat beside the document, folder or agent with this path. */
  getOrCreateScopedChatSession(path: string): ScopedChatSession
}

interface ScopedChatPlatform extends SocketPlatform, Partial<Pick<ScopedChatPorts, 'nextFrame'>> {
  /** Absent on the web. */
  bridge?: ChatDesktop
}

export function createScopedChats(
  {
    session,
    transport,
    conversationEvents,
  }: Pick<Connection, 'session' | 'transport' | 'conversationEvents'>,
  platform: ScopedChatPlatform,
): ScopedChats {
  const context = { ...platform, session }
  const reads = createChatStreamReads(transport)
  const ports: ScopedChatPorts = {
    nextFrame,
    ...context,
    client: createChatClient(transport),
    streams: createChatStreams({ ...context, reads, desktop: platform.bridge }),
    events: conversationEvents,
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
