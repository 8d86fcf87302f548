import { withTimeLimit } from '@shared/async/timeLimit'
import type { EventFrame } from '@shared/bridge'
import type { Session } from '@shared/session'
import { watchChatStream } from '@renderer/services/chatStream'
import { readWorkflowTriggersV3Capability } from '@renderer/services/loomwell/capabilities'
import {
  normalizeUnifiedKnowledgeFrame,
  subscribeToKnowledgeEvents,
  type KnowledgeEvent,
} from '@renderer/services/loomwell/workspaceEvents'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import type { AuthContext } from './authContext'

/** Every listener hears of it; the store keeps the latest for display. */
function announceKnowledgeEvent({ platform, store }: AuthContext, event: KnowledgeEvent) {
  platform.events.dispatchKnowledgeEvent(event)
  store.setState({ knowledgeEvent: event })
}

/** What was known of the latest event no longer counts. */
function announceKnowledgeGap({ platform, store }: AuthContext) {
  platform.events.dispatchKnowledgeGap()
  store.setState({ knowledgeEvent: null })
}

/** Passes on what the main process hears from the deployment that the window shows. */
export function onEventFrame(context: AuthContext, { instanceId, channel, payload }: EventFrame) {
  const { store, platform } = context
  if (instanceId !== store.getState().activeInstanceId) return
  if (channel === 'notifications') platform.events.dispatchNotificationFrame(payload)
  if (channel === 'deployment') platform.brandings.clearBrandingCache()
  if (channel !== 'knowledge') return
  const event = normalizeUnifiedKnowledgeFrame(payload)
  if (event) announceKnowledgeEvent(context, event)
  else if (payload.type === 'sync_required') announceKnowledgeGap(context)
}

/** Keeps the window's connection to the chats in sight for as long as the session lasts. */
export const followChats = ({ store, platform }: AuthContext, session: Session) =>
  void watchChatStream({ ...platform, session }, (appConnectionStatus) =>
    store.setState({ appConnectionStatus }),
  )

/** How long events wait for the deployment to say which protocol it speaks. */
const PROTOCOL_WAIT_MS = 5000

/** Listens to the workspace from a web page for as long as the session lasts; in the program the main process does. */
export async function followWorkspace(context: AuthContext, session: Session) {
  const { platform } = context
  const transport = createLoomwellTransport(session, platform)
  // Whatever cannot be read is not offered.
  const hasProtocol3 = await withTimeLimit(platform.clock, PROTOCOL_WAIT_MS, (signal) =>
    readWorkflowTriggersV3Capability(transport, signal),
  ).catch(() => false)
  if (session.signal.aborted) return
  subscribeToKnowledgeEvents(
    {
      cursors: { knowledge: 0, notifications: 0 },
      onEvent: (event) => announceKnowledgeEvent(context, event),
      onNotificationFrame: platform.events.dispatchNotificationFrame,
      onSyncRequired: () => announceKnowledgeGap(context),
      ...(hasProtocol3 && { workflowProtocol: 3 }),
    },
    { ...platform, session },
  )
}
