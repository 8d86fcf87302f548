/*
 * Builds what a window needs to work with its deployment during one session. The parts share one
 * page memory, which is emptied when this window, another window or an event reports a change, so
 * that pages do not go on showing old answers. Listeners added here end when the session's signal
 * aborts.
 */
import type { Session } from '@shared/session'
import { createChatStreamReads, createChatStreams } from '../chatStream'
import { createConversationEvents } from '../loomwell/conversationRooms'
import type { WorkspaceEvents } from '../loomwell/workspaceEvents'
import { createLoomwellTransport } from '../loomwell/transport'
import { isWorkflowFile } from '../loomwell/workflows/workflowFile'
import { createPageMemory, INBOX, type PageMemory } from '../reading/pageMemory'
import type { Connection, ConnectionPlatform } from './connection'
import { createPageDraftKeeper } from '../drafts/draftKeeper'
import { returns } from './returns'

/** To be called once for each session. */
export function createConnection(session: Session, platform: ConnectionPlatform): Connection {
  const memory = createPageMemory()
  const { events, otherWindows } = platform
  // A broadcast channel does not deliver to its own sender, so this window forgets by itself. The
  // listener below only forgets and posts nothing, or windows would answer each other endlessly.
  function onChange() {
    memory.forget()
    otherWindows?.postMessage('changed')
  }
  otherWindows?.addEventListener('message', () => memory.forget(), { signal: session.signal })
  forgetWithEvents(memory, session, events)
  const tryAgain = () => returns.dispatch(session.apiBase)
  globalThis.window?.addEventListener('online', tryAgain, { signal: session.signal })
  // `onChange` reaches the transport and the chat streams through this record.
  const context = { ...platform, session, onChange }
  const transport = createLoomwellTransport(session, context)
  const reads = createChatStreamReads(transport)
  return {
    session,
    transport,
    events,
    conversationEvents: createConversationEvents(context),
    chatStreams: createChatStreams({ ...context, reads, desktop: platform.bridge }),
    drafts: platform.drafts ?? createPageDraftKeeper(),
    memory,
    clock: platform.clock,
    // Without a roster this does nothing. Otherwise `finish` stays registered until the session
    // ends.
    beforeLeaving(finish) {
      const release = platform.roster?.beforeDeploymentSwitch(finish)
      if (release) session.signal.addEventListener('abort', release)
    },
  }
}

/** Others have changed something. Texts change all the time, and no page shows any but those of workflows. */
function forgetWithEvents({ forget }: PageMemory, session: Session, events: WorkspaceEvents) {
  // A notification that was read or retracted empties only the inbox; other frames empty
  // everything.
  const endings = [
    events.onNotificationFrame(({ type }) =>
      type === 'notification.read' || type === 'notification.retracted' ? forget(INBOX) : forget(),
    ),
    events.onKnowledgeEvent((event) => isWorkflowFile(event) && forget()),
    events.onKnowledgeGap(() => forget()),
    events.accessChanges.countFor(session).subscribe(() => forget()),
  ]
  // These subscriptions are given no signal, so their returned functions are called here.
  session.signal.addEventListener('abort', () => endings.forEach((end) => end()))
}
