import type { ReconnectingSocketHandle } from '../../sockets/reconnectingSocket'
import type { AgentRunFrame } from './frames'

export interface RunSubscription {
  runId: string
  /** The last event already known; 0 when absent. */
  afterSeq?: number
}

export interface AgentRunStreamOptions {
  /** The runs of one conversation with its status feed, or runs of the signed-in person anywhere. */
  mode: 'chat' | 'global'
  /** In chat mode only. */
  conversationId?: string
  subscriptions: readonly RunSubscription[]
  /** In chat mode: the last status already known; 0 asks for the whole feed. */
  afterStatusSeq?: number | null
  /** Sound frames only: in place of an unsound one comes the request to start over. */
  onFrame(frame: AgentRunFrame): void
  onError?(error: Error): void
}

export interface AgentRunStreamHandle extends Pick<ReconnectingSocketHandle, 'isOpen' | 'close'> {
  /** The last event of each run that arrived in order. */
  getCursors(): RunCursors
}

export type RunCursors = ReadonlyMap<string, number>

export const startCursors = (subscriptions: readonly RunSubscription[]): RunCursors =>
  new Map(subscriptions.map(({ runId, afterSeq = 0 }) => [runId, Math.max(0, afterSeq)]))

export const subscriptionsOf = (cursors: RunCursors) =>
  [...cursors].map(([run_id, after_seq]) => ({ run_id, after_seq }))

/** Moves the cursor of a followed run over the event that comes next, and over no other. */
export function advanceAgentRunCursor(cursors: RunCursors, frame: AgentRunFrame): RunCursors {
  if (frame.type !== 'agent_run_event') return cursors
  const cursor = cursors.get(frame.run_id)
  return cursor !== undefined && frame.event.event_seq === cursor + 1
    ? new Map(cursors).set(frame.run_id, cursor + 1)
    : cursors
}
