/*
 * Computes the next state and the wanted actions for one frame or one page, and leaves the doing
 * to its caller. Runs are tracked separately: an event next in line is applied, an early one is
 * held while the missing stretch is fetched, and a known one is compared by signature. A replay
 * has a window, the number at which it ends, and live events are taken only after that end. What
 * breaks these rules leads to a replay from the start, or to giving up if that was already tried.
 * The caller must pass each returned state to the next call.
 */
import { MAX_PAGE_EVENTS, type AgentRunEvent, type AgentRunEventPage } from './events'
import type { AgentRunFrame, AgentRunFrameOf } from './frames'
import type { AgentRunStatusSummary } from './runRecords'
import {
  onNewSubscription,
  runCursor,
  runProgress,
  signature,
  withRun,
  withStatus,
  type AgentRunWireState,
} from './wireState'

export type AgentRunWireInput =
  | { kind: 'frame'; value: AgentRunFrame }
  | { kind: 'rest_page'; value: AgentRunEventPage }

export type AgentRunWireAction =
  | { type: 'apply_run'; event: AgentRunEvent }
  | { type: 'apply_status'; status_seq: number; run: AgentRunStatusSummary }
  /** Read these events and pass the page back, before any later frame. */
  | { type: 'fetch_rest'; run_id: string; after_seq: number; high_water: number; limit: number }
  | { type: 'reconnect_run'; run_id: string; after_seq: 0 }
  | { type: 'reconnect_status'; conversation_id: string; after_status_seq: 0 }
  /** 1013 goes with the reconnection before it; 1011 gives the stream up. */
  | { type: 'close'; code: 1011 | 1013 }
  | { type: 'none' }

export interface WireStep {
  state: AgentRunWireState
  actions: AgentRunWireAction[]
}

/**
 * Decides what a follower of agent runs does next. The events of each run are applied exactly once and
 * in the order 1, 2, 3 …; what breaks that order is repaired by one fresh replay before giving up.
 */
export function reduceWireInput(state: AgentRunWireState, input: AgentRunWireInput): WireStep {
  const step = input.kind === 'rest_page' ? onPage(state, input.value) : onFrame(state, input.value)
  // An empty answer is spelled out as `none`, so that callers find at least one action.
  return step.actions.length > 0 ? step : { ...step, actions: [{ type: 'none' }] }
}

function onFrame(state: AgentRunWireState, frame: AgentRunFrame): WireStep {
  switch (frame.type) {
    case 'agent_run_event':
      return onEvent(state, frame)
    case 'agent_run_stream_end':
      return onStreamEnd(state, frame)
    case 'agent_run_gap':
      return onGap(state, frame)
    case 'agent_run_conversation_status':
      return onStatus(state, frame)
    case 'agent_run_conversation_status_end':
      return onStatusEnd(state, frame)
    case 'agent_run_resync':
      return frame.scope === 'run'
        ? resyncRun(state, frame.run_id)
        : resyncStatus(state, frame.conversation_id)
    case 'agent_run_error':
      return giveUp(state)
    case 'agent_run_subscribe_ack':
      // Until a new connection is acknowledged, the old replay's window and end still stand; this
      // lets the new replay set its own.
      return { state: onNewSubscription(state), actions: [] }
    case 'agent_run_snapshot':
      return { state, actions: [] }
  }
}

function onPage(state: AgentRunWireState, page: AgentRunEventPage): WireStep {
  const { run_id, high_water } = page
  const { window } = runProgress(state, run_id)
  const otherWindow = window !== null && window !== high_water
  // The page must begin exactly at the cursor. With event 1 applied, a page after 0 is refused,
  // since `applyInOrder` would append event 1 a second time.
  if (otherWindow || page.after_seq !== runCursor(state, run_id)) return resyncRun(state, run_id)
  const applied = applyInOrder(withRun(state, run_id, { window: high_water }), run_id, page.items)
  // Pages chain: items 1 and 2 of a window of 3 are applied, and a fetch of 2–3 follows them.
  return page.has_more
    ? {
        ...applied,
        actions: [...applied.actions, fetchRest(run_id, page.next_after_seq, high_water)],
      }
    : applied
}

function onEvent(state: AgentRunWireState, frame: AgentRunFrameOf<'agent_run_event'>): WireStep {
  const { run_id, event, phase, replay_high_water } = frame
  const { applied, ahead, window, replayEnded } = runProgress(state, run_id)
  const isReplay = phase === 'replay'
  const otherWindow = isReplay && window !== null && window !== replay_high_water
  // Equal flags are the two wrong moments: a replayed event after the replay's end, or a live one
  // before it.
  if (isReplay === replayEnded || otherWindow) return resyncRun(state, run_id)

  const windowed = isReplay ? withRun(state, run_id, { window: replay_high_water }) : state
  const cursor = applied.length
  if (event.event_seq <= cursor) {
    // Event 4 lies at index 3. Equal content is a mere repetition, while other content under a
    // known number means that the two histories differ.
    return applied[event.event_seq - 1] === signature(event)
      ? { state: windowed, actions: [] }
      : resyncRun(windowed, run_id)
  }
  if (event.event_seq === cursor + 1) return applyInOrder(windowed, run_id, [event])

  // A live event has no window, so its own number serves: event 3 at cursor 0 asks for 0–3.
  const highWater = replay_high_water ?? event.event_seq
  return {
    // The page that fills this gap ends at `highWater`, also when the last replay ended elsewhere.
    state: withRun(windowed, run_id, { ahead: [...ahead, frame], window: highWater }),
    actions: [fetchRest(run_id, cursor, highWater)],
  }
}

/** Applies events that follow the cursor, then those that had arrived before their turn. */
function applyInOrder(
  state: AgentRunWireState,
  runId: string,
  events: readonly AgentRunEvent[],
): WireStep {
  const { applied, ahead } = runProgress(state, runId)
  const released = [...events]
  const cursor = () => applied.length + released.length
  const next = () => ahead.find(({ event }) => event.event_seq === cursor() + 1)
  // With 2 and 3 held, the arrival of 1 releases all three in one step. It stops at the first
  // number that is not held.
  for (let frame = next(); frame; frame = next()) released.push(frame.event)
  return {
    state: withRun(state, runId, {
      applied: [...applied, ...released.map(signature)],
      ahead: ahead.filter(({ event }) => event.event_seq > cursor()),
    }),
    actions: released.map((event) => ({ type: 'apply_run', event })),
  }
}

function onGap(state: AgentRunWireState, frame: AgentRunFrameOf<'agent_run_gap'>): WireStep {
  const { run_id, replay_high_water } = frame
  // The received number lies beyond the window, as 5 does with a window of 4. No page of that
  // window reaches it, so the run starts over.
  if (frame.reason === 'cursor_ahead' && frame.received_seq > replay_high_water) {
    return resyncRun(state, run_id)
  }
  // Reads from the run's own cursor and not from the frame's `expected_seq`, because a page has to
  // begin at the cursor to be accepted.
  return {
    state: withRun(state, run_id, { window: replay_high_water }),
    actions: [fetchRest(run_id, runCursor(state, run_id), replay_high_water)],
  }
}

function onStreamEnd(
  state: AgentRunWireState,
  frame: AgentRunFrameOf<'agent_run_stream_end'>,
): WireStep {
  const { run_id, last_seq, replay_high_water } = frame
  const { window } = runProgress(state, run_id)
  const otherWindow = window !== null && window !== replay_high_water
  // An end at 2 with the cursor at 1 means that an event was missed.
  if (otherWindow || runCursor(state, run_id) !== last_seq) return resyncRun(state, run_id)
  // Clearing the count after a completed replay allows a later, separate fault one replay of its
  // own.
  const ended = { window: replay_high_water, replayEnded: true, resyncs: 0 }
  return { state: withRun(state, run_id, ended), actions: [] }
}

function onStatus(
  state: AgentRunWireState,
  frame: AgentRunFrameOf<'agent_run_conversation_status'>,
): WireStep {
  const { conversation_id, status_seq, status_high_water, run } = frame
  const { cursor, window, replayEnded } = state.status
  const isReplay = frame.phase === 'replay'
  const otherWindow = isReplay && window !== null && window !== status_high_water
  // There is no page to read for statuses, so a gap restarts the feed: with the cursor at 0,
  // number 2 is refused.
  if (isReplay === replayEnded || otherWindow || status_seq > cursor + 1) {
    return resyncStatus(state, conversation_id)
  }
  const windowed = isReplay ? withStatus(state, { window: status_high_water }) : state
  // A known status is dropped by its number alone; its content is not compared.
  if (status_seq <= cursor) return { state: windowed, actions: [] }
  return {
    state: withStatus(windowed, { cursor: status_seq }),
    actions: [{ type: 'apply_status', status_seq, run }],
  }
}

function onStatusEnd(
  state: AgentRunWireState,
  frame: AgentRunFrameOf<'agent_run_conversation_status_end'>,
): WireStep {
  const { conversation_id, last_status_seq, status_high_water } = frame
  const { cursor, window } = state.status
  const otherWindow = window !== null && window !== status_high_water
  if (otherWindow || cursor !== last_status_seq) return resyncStatus(state, conversation_id)
  const ended = { window: status_high_water, replayEnded: true, resyncs: 0 }
  return { state: withStatus(state, ended), actions: [] }
}

/** Asks for a replay from the start; what is known already is compared, not applied again. */
function resyncRun(state: AgentRunWireState, runId: string): WireStep {
  const resyncs = runProgress(state, runId).resyncs + 1
  // `applied` stays, since the fresh replay is compared with it and its events must not be applied
  // twice. Held events go, as the replay covers them.
  const forgotten = withRun(state, runId, { ahead: [], window: null, replayEnded: false, resyncs })
  if (resyncs > 1) return giveUp(forgotten)
  return reconnect(forgotten, { type: 'reconnect_run', run_id: runId, after_seq: 0 })
}

function resyncStatus(state: AgentRunWireState, conversationId: string): WireStep {
  const resyncs = state.status.resyncs + 1
  const forgotten = withStatus(state, { window: null, replayEnded: false, resyncs })
  if (resyncs > 1) return giveUp(forgotten)
  return reconnect(forgotten, {
    type: 'reconnect_status',
    conversation_id: conversationId,
    after_status_seq: 0,
  })
}

/**
 * The order matters: the follower passes over what comes after the action that replaces its
 * stream.
 */
const reconnect = (state: AgentRunWireState, how: AgentRunWireAction): WireStep => ({
  state,
  actions: [how, { type: 'close', code: 1013 }],
})

/**
 * Ends the whole stream, the other runs included, whichever run or feed gave rise to it.
 */
const giveUp = (state: AgentRunWireState): WireStep => ({
  state,
  actions: [{ type: 'close', code: 1011 }],
})

const fetchRest = (runId: string, afterSeq: number, highWater: number): AgentRunWireAction => ({
  type: 'fetch_rest',
  run_id: runId,
  after_seq: afterSeq,
  high_water: highWater,
  limit: MAX_PAGE_EVENTS,
})
