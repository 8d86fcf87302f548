import { isRecord, type JsonRecord } from '@shared/json/records'
import { parseWireFrame, type AgentRunFrame, type AgentRunFrameOf } from '../agentRuns/frames'
import type { AgentRunSubscribe } from '../agentRuns/subscribe'
import { acknowledges } from '../agentRuns/subscriptionFrames'

/** Which runs a room has asked for on its present connection, and what was agreed. */
export interface RoomAgreement {
  readonly request: AgentRunSubscribe
  /** Whether the deployment has said that it carries agent runs in rooms. */
  readonly carriesRuns: boolean
  readonly ack: AgentRunFrameOf<'agent_run_subscribe_ack'> | null
}

const OUTER_KEYS = ['channel', 'cursor', 'payload', 'type']

/** The run frame inside a frame of the `agent_runs` channel; null when the two do not fit together. */
export function unwrapRunFrame(outer: JsonRecord): AgentRunFrame | null {
  const frame = parseWireFrame(outer.payload)
  const isWhole = Object.keys(outer).sort().join() === OUTER_KEYS.join()
  const fits = frame && outer.type === frame.type && outer.cursor === cursorOf(frame)
  return isWhole && fits ? frame : null
}

function cursorOf(frame: AgentRunFrame): number | null {
  if (frame.type === 'agent_run_event') return frame.event.event_seq
  return frame.type === 'agent_run_conversation_status' ? frame.status_seq : null
}

/** Whether a sound frame is one that the deployment may send under this agreement. */
export function isAgreed(frame: AgentRunFrame, { request, carriesRuns, ack }: RoomAgreement) {
  if (frame.type === 'agent_run_subscribe_ack') {
    const statusEnd = frame.conversation_status_high_water
    const knowsStatus = statusEnd !== null && statusEnd >= (request.after_status_seq ?? 0)
    return knowsStatus && acknowledges(frame, request)
  }
  const runId = 'run_id' in frame ? frame.run_id : null
  const asked = request.subscriptions.find((each) => each.run_id === runId)
  if (runId !== null && !asked) return false
  if (frame.type === 'agent_run_error' && frame.request_id === request.request_id) return true
  if (!carriesRuns) return false

  const window = ack?.runs.find((run) => run.run_id === asked?.run_id)?.replay_high_water
  const isOurs = (conversationId: string) => conversationId === request.conversation_id

  switch (frame.type) {
    case 'agent_run_error':
      return frame.request_id === null
    case 'agent_run_resync':
      return frame.scope === 'run' || isOurs(frame.conversation_id)
    case 'agent_run_conversation_status':
      return (
        isOurs(frame.conversation_id) &&
        (frame.phase === 'live' || frame.status_high_water === ack?.conversation_status_high_water)
      )
    case 'agent_run_conversation_status_end':
      return (
        isOurs(frame.conversation_id) &&
        frame.status_high_water === ack?.conversation_status_high_water
      )
    case 'agent_run_snapshot':
      return (
        isOurs(frame.run.conversation_id) &&
        frame.after_seq === asked?.after_seq &&
        frame.replay_high_water === window
      )
    case 'agent_run_event':
      return window !== undefined && (frame.phase === 'live' || frame.replay_high_water === window)
    case 'agent_run_stream_end':
      return frame.replay_high_water === window
    case 'agent_run_gap':
      // A live gap lies beyond the replay and brings a window of its own.
      return window !== undefined && frame.phase === 'live'
        ? frame.replay_high_water >= window
        : frame.replay_high_water === window
  }
}

/** Whether an `ack` of the room's socket announces that runs are carried here. */
export const announcesRuns = (ack: JsonRecord): boolean =>
  ack.agent_runs === true || (isRecord(ack.cursors) && ack.cursors.agent_runs === true)
