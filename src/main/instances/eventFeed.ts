/*
 * Keeps one session subscribed to its deployment's event channels and hands what arrives to the
 * windows. The socket reports a standing connection to `subscribe`, which sends the access token
 * and the cursors. Later texts go through `receive`, which raises those cursors, so the next
 * subscription resumes from the last position seen. The cursors are held in memory only and start
 * from 0 with each new feed.
 */
import { randomUUID } from 'node:crypto'
import type { EventFrame } from '@shared/bridge'
import type { JsonRecord } from '@shared/json/records'
import type { Branding } from './branding'
import type { InstanceContext } from './context'
import { eventsWsUrl, parseEventMessage, type EventCursors } from './eventFrames'
import { createEventSocket, type EventSocket } from './eventSocket'
import type { UnreadCount } from './unreadCount'
import type { WorkflowProtocol } from './workflowProtocol'

export interface EventFeedDeps {
  accessToken: () => string | null
  /** The deployment no longer takes the access token, whatever its time. */
  renewToken(): void
  workflowProtocol: () => Promise<WorkflowProtocol>
  branding: Branding
  unreadCount: UnreadCount
  forwardFrame(frame: EventFrame): void
}

/** The deployment's events for one session: resumed where they stopped and passed on to the windows. */
export function createEventFeed(
  context: InstanceContext,
  deps: EventFeedDeps,
): Pick<EventSocket, 'open' | 'renew'> {
  const { instanceId, tag, clock } = context
  const cursors: EventCursors = { knowledge: 0, notifications: 0, deployment: 0 }

  // Set by a refusal and cleared by the next acknowledgement, so a token that is refused much
  // later can be renewed again.
  let isTokenRenewed = false
  const socket = createEventSocket({
    tag,
    clock,
    url: () => eventsWsUrl(context.roster.find(instanceId)?.baseUrl ?? ''),
    onOpen: (send) => void subscribe(send),
    onMessage: receive,
    onLost: () => deps.branding.expire(),
  })
  context.signal.addEventListener('abort', () => socket.close(), { once: true })

  async function subscribe(send: (frame: JsonRecord) => boolean) {
    void deps.branding.refresh()
    const protocol = await deps.workflowProtocol()
    const channels = Object.keys(cursors)
    const isSent = send({
      type: 'subscribe',
      request_id: randomUUID(),
      access_token: deps.accessToken(),
      channels,
      cursors,
      ...(protocol === 3 && { workflow_protocol: protocol }),
    })
    // The wait for the protocol may outlast the connection. Nothing is lost then, as the next
    // connection subscribes for itself.
    if (!isSent) return
    console.info(
      `${tag} socket open, subscribed to ${channels.join('+')} (workflow protocol ${protocol})`,
    )
  }

  function receive(text: string) {
    const message = parseEventMessage(text)
    if (!message) return
    if (message.type === 'acknowledged') {
      isTokenRenewed = false
      // The reconnect delay starts over here and not when the socket opens: a deployment that
      // accepts connections but refuses subscriptions is tried at growing intervals.
      socket.acknowledged()
      return
    }
    const { channel, frame } = message
    // Once only: a deployment may refuse the new one, too.
    if (message.type === 'control' && frame.code === 'unauthorized' && !isTokenRenewed) {
      isTokenRenewed = true
      deps.renewToken()
    }
    if (message.type === 'event') {
      // Never moves back: at 12, a frame that tells no cursor counts as 0 and leaves 12 in place.
      cursors[message.channel] = Math.max(cursors[message.channel], message.cursor)
    }
    if (channel === 'deployment') void deps.branding.refresh({ force: true })
    deps.forwardFrame({ instanceId, channel, payload: frame })
    if (channel === 'notifications') deps.unreadCount.probeSoon()
  }

  return { open: socket.open, renew: socket.renew }
}
