import type { Session } from '@shared/session'
import { createChatStreamReads, createChatStreams } from '../chatStream'
import { createConversationEvents } from '../loomwell/conversationRooms'
import { createLoomwellTransport } from '../loomwell/transport'
import type { Connection, ConnectionPlatform } from './connection'
import { createPageDraftKeeper } from '../drafts/draftKeeper'

/** To be called once for each session. */
export function createConnection(session: Session, platform: ConnectionPlatform): Connection {
  const transport = createLoomwellTransport(session, platform)
  const context = { ...platform, session }
  const reads = createChatStreamReads(transport)
  return {
    session,
    transport,
    events: platform.events,
    conversationEvents: createConversationEvents(context),
    chatStreams: createChatStreams({ ...context, reads, desktop: platform.bridge }),
    drafts: platform.drafts ?? createPageDraftKeeper(),
    clock: platform.clock,
    beforeLeaving(finish) {
      const release = platform.roster?.beforeDeploymentSwitch(finish)
      if (release) session.signal.addEventListener('abort', release)
    },
  }
}
