import { withTimeLimit } from '@shared/async/timeLimit'
import type { EventFrame } from '@shared/bridge'
import type { Session } from '@shared/session'
import { watchChatStream } from '@renderer/services/chatStream'
import { readWorkflowCapabilities } from '@renderer/services/loomwell/capabilities'
import {
  normalizeUnifiedKnowledgeFrame,
  subscribeToKnowledgeEvents,
} from '@renderer/services/loomwell/workspaceEvents'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import type { AuthContext } from '../authContext'

/** Passes on what the main process hears from the deployment that the window shows. */
export function onEventFrame(
  { store, platform }: AuthContext,
  { instanceId, channel, payload }: EventFrame,
) {
  if (instanceId !== store.getState().activeInstanceId) return
  if (channel === 'notifications') platform.events.dispatchNotificationFrame(payload)
  if (channel === 'deployment') platform.brandings.clearBrandingCache()
  if (channel !== 'knowledge') return
  const event = normalizeUnifiedKnowledgeFrame(payload)
  if (event) platform.events.dispatchKnowledgeEvent(event)
  else if (payload.type === 'sync_required') platform.events.dispatchKnowledgeGap()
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
  const capabilities = await withTimeLimit(platform.clock, PROTOCOL_WAIT_MS, (signal) =>
    readWorkflowCapabilities(transport, signal),
  ).catch(() => null) // Every deployment speaks the older protocol.
  if (session.signal.aborted) return
  subscribeToKnowledgeEvents(
    {
      cursors: { knowledge: 0, notifications: 0 },
      onEvent: platform.events.dispatchKnowledgeEvent,
      onNotificationFrame: platform.events.dispatchNotificationFrame,
      onSyncRequired: platform.events.dispatchKnowledgeGap,
      ...(capabilities?.protocol === 3 && { workflowProtocol: 3 }),
    },
    { ...platform, session },
  )
}
