import type { Session } from '@shared/session'
import { createChatStreamReads, createChatStreams } from '../chatStream'
import { createConversationEvents } from '../loomwell/conversationRooms'
import type { WorkspaceEvents } from '../loomwell/workspaceEvents'
import { createLoomwellTransport } from '../loomwell/transport'
import { createPageMemory, INBOX, type PageMemory } from '../reading/pageMemory'
import type { Connection, ConnectionPlatform } from './connection'
import { createPageDraftKeeper } from '../drafts/draftKeeper'

/** To be called once for each session. */
export function createConnection(session: Session, platform: ConnectionPlatform): Connection {
  const memory = createPageMemory()
  const transport = createLoomwellTransport(session, {
    ...platform,
    onChange: () => memory.forget(),
  })
  forgetWithEvents(memory, session, platform.events)
  const context = { ...platform, session }
  const reads = createChatStreamReads(transport)
  return {
    session,
    transport,
    events: platform.events,
    conversationEvents: createConversationEvents(context),
    chatStreams: createChatStreams({ ...context, reads, desktop: platform.bridge }),
    drafts: platform.drafts ?? createPageDraftKeeper(),
    memory,
    clock: platform.clock,
    beforeLeaving(finish) {
      const release = platform.roster?.beforeDeploymentSwitch(finish)
      if (release) session.signal.addEventListener('abort', release)
    },
  }
}

/** Others have changed something, or an agent may be doing it. Pages list no texts, which change all the time. */
function forgetWithEvents({ forget }: PageMemory, session: Session, events: WorkspaceEvents) {
  const endings = [
    events.onNotificationFrame(({ type }) =>
      type === 'notification.read' || type === 'notification.retracted' ? forget(INBOX) : forget(),
    ),
    events.onChatActivity(() => forget()),
    events.accessChanges.countFor(session).subscribe(() => forget()),
  ]
  session.signal.addEventListener('abort', () => endings.forEach((end) => end()))
}
