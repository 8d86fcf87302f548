import { having, oneOf, text, wholeNumber } from '@shared/json/checks'
import { backoff, type BackoffRule } from '@shared/time/backoff'
import {
  openReconnectingLoomwellSocket,
  type ReconnectingSocketHandle,
} from '../../sockets/reconnectingSocket'
import type { StreamContext } from '../streamContext'
import {
  isWorkflowBuilderChat,
  isWorkflowBuilderEvent,
  type WorkflowBuilderEvent,
} from './builderApi'
import type { WorkflowProtocol } from './workflowRequests'

const isSnapshot = having({
  type: oneOf(['workflow_builder_snapshot']),
  chat: isWorkflowBuilderChat,
})
const isEvent = having({ type: oneOf(['workflow_builder_event']), event: isWorkflowBuilderEvent })
const isSyncRequired = having({
  type: oneOf(['sync_required']),
  workflow_id: text,
  last_confirmed_seq: wholeNumber(),
})
const isFailure = having({ type: oneOf(['error']), code: text, message: text })

export interface WorkflowBuilderStreamOptions {
  workflowId: string
  protocol: WorkflowProtocol
  /** The last event already known. */
  afterSeq: number
  /** The deployment goes on from there. */
  onAccepted(): void
  /** Gets events as they come, also early ones and those that are known. */
  onEvent(event: WorkflowBuilderEvent): void
  onError(message: string): void
  /** A connection has failed. The next one follows by itself. */
  onFailure(): void
  /** The deployment cannot go on from here. Nothing more comes until everything was read anew. */
  onLost(): void
}

export const STREAM_WAITS: BackoffRule = { baseMs: 500, maxExponent: 4, ceilingMs: 8000 }

/** Follows what the Builder of a workflow does. Where an event is missing, it asks again from there. */
export function openWorkflowBuilderStream(
  options: WorkflowBuilderStreamOptions,
  { session, ...platform }: StreamContext,
): () => void {
  const { workflowId, protocol, onAccepted, onEvent, onError, onFailure, onLost } = options
  let cursor = options.afterSeq
  const accept = (handle: ReconnectingSocketHandle) => {
    handle.resetBackoff()
    onAccepted()
  }

  const socket = openReconnectingLoomwellSocket(
    {
      session,
      path: '/workflow-builder/stream',
      authFrame: (access_token) => ({
        type: 'subscribe',
        workflow_id: workflowId,
        after_seq: cursor,
        access_token,
        ...(protocol === 3 && { protocol }),
      }),
      backoffMs: (attempt) => backoff(attempt, STREAM_WAITS),
      onError: onFailure,
      onMessage(frame, handle) {
        if (isFailure(frame)) {
          // Nothing for a person to read: the next connection brings a newer token.
          if (frame.code === 'unauthorized') handle.replaceToken()
          else onError(frame.message)
        } else if (isSyncRequired(frame)) {
          handle.close()
          onLost()
        } else if (isSnapshot(frame)) {
          accept(handle)
        } else if (isEvent(frame)) {
          accept(handle)
          const { event } = frame
          onEvent(event)
          if (event.seq === cursor + 1) cursor = event.seq
          else if (event.seq > cursor) handle.reconnect()
        } else handle.reconnect()
      },
      onInvalidMessage: (_data, handle) => handle.reconnect(),
    },
    platform,
  )
  return socket.close
}
