import { withTimeLimit } from '@shared/async/timeLimit'
import type { EventFrame } from '@shared/bridge'
import type { Session } from '@shared/session'
import { watchChatStream } from '@renderer/services/chatStream'
import { readWorkflowCapabilities } from '@renderer/services/loomwell/capabilities'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import {
  normalizeUnifiedKnowledgeFrame,
  subscribeToKnowledgeEvents,
} from '@renderer/services/loomwell/workspaceEvents'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workflowRequests'
import type { ConnectionPlatform } from '@renderer/services/session/connection'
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

/** How long events wait for the deployment to say which protocol it speaks. Every one speaks the older. */
const PROTOCOL_WAIT_MS = 5000

type WorkspacePlatform = Pick<ConnectionPlatform, 'clock' | 'events' | 'openSocket' | 'webCommands'>

/** Listens to the workspace from a web page for as long as the session lasts; in the program the main process does. */
export async function followWorkspace(platform: WorkspacePlatform, session: Session) {
  const cursors = { knowledge: 0, notifications: 0 }
  const subscribe = (protocol: WorkflowProtocol) =>
    subscribeToKnowledgeEvents(
      {
        cursors,
        onEvent: platform.events.dispatchKnowledgeEvent,
        onNotificationFrame: platform.events.dispatchNotificationFrame,
        onSyncRequired: platform.events.dispatchKnowledgeGap,
        ...(protocol === 3 && { workflowProtocol: protocol }),
      },
      { ...platform, session },
    )
  const answer = readProtocol(platform, session)
  const early = await withTimeLimit(platform.clock, PROTOCOL_WAIT_MS, () => answer).catch(
    () => null,
  )
  if (session.signal.aborted) return
  const unsubscribe = subscribe(early ?? 2)
  if (early !== null || (await answer) === 2 || session.signal.aborted) return
  unsubscribe()
  subscribe(3)
}

/** Asks until the deployment has answered. One that refuses the question speaks the older protocol. */
function readProtocol(platform: WorkspacePlatform, session: Session) {
  const transport = createLoomwellTransport(session, platform)
  const read = () => readWorkflowCapabilities(transport, session.signal)
  return readUntilAnswered(read, session.signal, platform.clock).then(
    ({ protocol }) => protocol,
    (): WorkflowProtocol => 2,
  )
}
