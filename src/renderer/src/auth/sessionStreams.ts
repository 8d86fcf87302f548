import type { EventFrame } from '@shared/bridge'
import type { Session } from '@shared/session'
import { watchChatStream } from '@renderer/services/chatStream'
import { readWorkflowTriggersV3Capability } from '@renderer/services/loomwell/capabilities'
import {
  normalizeUnifiedKnowledgeFrame,
  subscribeToKnowledgeEvents,
  type KnowledgeEvent,
  type KnowledgeSubscription,
} from '@renderer/services/loomwell/knowledgeEvents'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import type { AuthContext } from './authContext'

/** Every listener hears of it; the store keeps the latest for display. */
function announceKnowledgeEvent({ events, store }: AuthContext, event: KnowledgeEvent) {
  events.dispatchKnowledgeEvent(event)
  store.setState({ knowledgeEvent: event })
}

/** What was known of the latest event no longer counts. */
function announceKnowledgeGap({ events, store }: AuthContext) {
  events.dispatchKnowledgeGap()
  store.setState({ knowledgeEvent: null })
}

/** Passes on what the main process hears from the deployment that the window shows. */
export function onEventFrame(context: AuthContext, { instanceId, channel, payload }: EventFrame) {
  const { store, events, platform } = context
  if (instanceId !== store.getState().activeInstanceId) return
  if (channel === 'notifications') events.dispatchNotificationFrame(payload)
  if (channel === 'deployment') platform.brandings.clearBrandingCache()
  if (channel !== 'knowledge') return
  const event = normalizeUnifiedKnowledgeFrame(payload)
  if (event) announceKnowledgeEvent(context, event)
  else if (payload.type === 'sync_required') announceKnowledgeGap(context)
}

/** Keeps the window's connection to the chats in sight, until the answer is called. */
export const followChats = ({ store, platform }: AuthContext, session: Session): (() => void) =>
  watchChatStream({ ...platform, session }, (appConnectionStatus) =>
    store.setState({ appConnectionStatus }),
  )

/**
 * Listens to the workspace for a session that the page keeps itself; for all others the main process
 * does. Answers what ends it.
 */
export function followWorkspace(context: AuthContext, session: Session): () => void {
  const { events, platform } = context
  const ending = new AbortController()
  const subscription: KnowledgeSubscription = {
    cursors: { knowledge: 0, notifications: 0 },
    onEvent: (event) => announceKnowledgeEvent(context, event),
    onNotificationFrame: events.dispatchNotificationFrame,
    onSyncRequired: () => announceKnowledgeGap(context),
  }
  const streamContext = { ...platform, session }
  let unsubscribe = subscribeToKnowledgeEvents(subscription, streamContext)

  async function speakNewestProtocol() {
    const transport = createLoomwellTransport(session, platform)
    if (!(await readWorkflowTriggersV3Capability(transport, ending.signal))) return
    if (ending.signal.aborted) return
    unsubscribe()
    unsubscribe = subscribeToKnowledgeEvents(
      { ...subscription, workflowProtocol: 3 },
      streamContext,
    )
  }
  // Whatever cannot be read is not offered; protocol 2 goes on.
  speakNewestProtocol().catch(() => undefined)

  return () => {
    ending.abort()
    unsubscribe()
  }
}
