/*
 * Opens a reconnecting socket for agent runs and passes on the frames that fit the state of the
 * connection. On connecting, `authFrame` builds a subscription from the current cursors, and the
 * matching acknowledgement has to come before other frames are let through. Accepted frames move
 * the cursors, so the next connection resumes there. An unfit message becomes a recovery frame for
 * the follower, while a refused token is replaced without one.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { openReconnectingLoomwellSocket } from '../../sockets/reconnectingSocket'
import { eventsBackoffMs } from '../../sockets/waits'
import type { StreamContext } from '../streamContext'
import { parseWireFrame, type AgentRunFrame } from './frames'
import {
  advanceAgentRunCursor,
  startCursors,
  subscriptionsOf,
  type AgentRunStreamHandle,
  type AgentRunStreamOptions,
} from './stream'
import { MAX_SUBSCRIPTIONS, serializeSubscribe, type AgentRunSubscribe } from './subscribe'
import { acknowledges, recoveryFrame } from './subscriptionFrames'

const FAILURE = 'Agent Run WebSocket frame failed validation.'
const LOST = 'Agent Run WebSocket failed.'

/** What is agreed with the deployment on one connection. */
interface Connection {
  /**
   * Kept to hold the acknowledgement against, and to shape the recovery frame after a failure.
   */
  readonly request: AgentRunSubscribe
  acknowledged: boolean
  failureReported: boolean
}

/**
 * Follows runs on a socket of their own: those of the signed-in person, or those of a conversation on
 * deployments whose event rooms carry no runs.
 */
export function openLegacyAgentRunStream(
  options: AgentRunStreamOptions,
  { session, ...platform }: StreamContext,
): AgentRunStreamHandle {
  refuseUnsoundOptions(options)
  const { subscriptions, onFrame, onError } = options
  const isChat = options.mode === 'chat'
  // Lives outside the connections, so that what was received on one counts for the next
  // subscription.
  let cursors = startCursors(subscriptions)

  const subscribe = (access_token: string): AgentRunSubscribe =>
    serializeSubscribe({
      request_id: uniqueId(),
      mode: isChat ? 'conversation' : 'owner',
      conversation_id: isChat ? (options.conversationId ?? null) : null,
      after_status_seq: isChat ? (options.afterStatusSeq ?? 0) : null,
      subscriptions: subscriptionsOf(cursors),
      access_token,
    })
  // Set by `authFrame`, which has to run before the first message is judged.
  let connection: Connection

  // Admits one acknowledgement, for this very request, and other frames after it: a second
  // acknowledgement is a failure, and so is an event that comes first.
  const isExpected = (frame: AgentRunFrame) =>
    frame.type === 'agent_run_subscribe_ack'
      ? !connection.acknowledged && acknowledges(frame, connection.request)
      : connection.acknowledged

  /** It may have run out while there was no connection: that ends no run. */
  const refusesToken = (frame: AgentRunFrame) =>
    !connection.acknowledged && frame.type === 'agent_run_error' && frame.code === 'unauthorized'

  /** Once a connection: whoever follows starts over with a new stream. */
  function fail(message: unknown) {
    if (connection.failureReported) return
    // Set before the callbacks, so that a failure they bring about is not reported again.
    connection.failureReported = true
    onFrame(recoveryFrame(message, connection.request, FAILURE))
    onError?.(new Error(FAILURE))
    socket.resetBackoff()
  }

  const socket = openReconnectingLoomwellSocket(
    {
      session,
      path: '/agent-runs/stream',
      backoffMs: eventsBackoffMs,
      authFrame(accessToken) {
        const request = subscribe(accessToken)
        connection = { request, acknowledged: false, failureReported: false }
        return { ...request }
      },
      onMessage(message) {
        const frame = parseWireFrame(message)
        if (frame && refusesToken(frame)) {
          // Returns before `fail`, which would make the follower start over although its cursors
          // are still good.
          socket.replaceToken()
          return onError?.(new Error(LOST))
        }
        if (!frame || !isExpected(frame)) return fail(message)
        if (!connection.acknowledged) {
          connection.acknowledged = true
          socket.resetBackoff()
        }
        // Moved before the frame is handed on, so `getCursors` called from `onFrame` already
        // counts it.
        cursors = advanceAgentRunCursor(cursors, frame)
        onFrame(frame)
      },
      onInvalidMessage: fail,
      onError: () => onError?.(new Error(LOST)),
    },
    platform,
  )
  return { isOpen: socket.isOpen, close: socket.close, getCursors: () => cursors }
}

/**
 * Called before the socket is opened, so a caller's mistake is thrown and not retried.
 */
function refuseUnsoundOptions({ mode, conversationId, subscriptions }: AgentRunStreamOptions) {
  const refuse = (condition: boolean, message: string) => {
    if (condition) throw new Error(message)
  }
  const isChat = mode === 'chat'
  refuse(isChat && !conversationId?.trim(), 'Chat subscriptions require a conversation ID.')
  refuse(!isChat && !!conversationId, 'Global subscriptions cannot include a conversation ID.')
  refuse(
    !isChat && subscriptions.length === 0,
    'At least one Agent Run subscription is required for owner mode.',
  )
  refuse(
    subscriptions.length > MAX_SUBSCRIPTIONS,
    'At most 50 Agent Run subscriptions are allowed.',
  )
  // The cursors are kept by run id: a run given twice leaves 1 cursor for 2 subscriptions.
  refuse(
    startCursors(subscriptions).size !== subscriptions.length,
    'Each Agent Run may be subscribed once.',
  )
}
