/*
 * Turns a chosen set of agent runs into callbacks by passing socket frames and fetched pages to
 * `reduceWireInput` and carrying out the actions it returns. Frames take their turn in a serial
 * queue, and a missing page is read inside the turn that asked for it, so later frames wait behind
 * it. The reducer state outlives the streams, so a new stream subscribes from the cursors already
 * reached. Inputs carry the abort signal of their stream: once that stream has ended, what is
 * still queued is skipped.
 */
import { latest } from '@shared/async/latest'
import { createSerialQueue } from '@shared/async/queue'
import { backoff } from '@shared/time/backoff'
import { sleep } from '@shared/time/clock'
import { untilReturn } from '../../session/returns'
import { InvalidAnswerError } from '../invalidAnswer'
import type { StreamContext } from '../streamContext'
import { isConflict } from '../transport'
import type { BackgroundRunClient } from './backgroundRunClient'
import type { AgentRunEvent } from './events'
import type { AgentRunFrame } from './frames'
import type { AgentRun, AgentRunStatusSummary } from './runRecords'
import { reduceWireInput, type AgentRunWireAction, type AgentRunWireInput } from './reducer'
import type { AgentRunStreamHandle, AgentRunStreamOptions } from './stream'
import { newWireState, runCursor } from './wireState'

/** 2, 4 and 8 seconds, then 15 each time. */
const READ_AGAIN = { baseMs: 1000, maxExponent: 4, ceilingMs: 15_000 }

export type RunConnection = 'connecting' | 'connected' | 'reconnecting' | 'offline'

export interface RunFollowerOptions {
  /** Follows runs of this conversation and its status feed; without it any runs of the person. */
  conversationId?: string
  openStream(options: AgentRunStreamOptions): AgentRunStreamHandle
  readEvents: BackgroundRunClient['listBackgroundRunEvents']
  /** Every event of a run, exactly once and in order. */
  onEvent(event: AgentRunEvent): void
  onStatus?(run: AgentRunStatusSummary): void
  onSnapshot?(run: AgentRun): void
  onConnection?(connection: RunConnection): void
  /** A page of events could not be read. It is read again until it is there. */
  onError?(error: unknown): void
}

export interface RunFollower {
  /** Follows exactly these runs live, each from where it is known. */
  follow(runIds: readonly string[]): void
  close(): void
}

type FetchRest = Extract<AgentRunWireAction, { type: 'fetch_rest' }>

/** Carries out what the reducer decides, one input after the other. */
export function createRunFollower(
  options: RunFollowerOptions,
  { session, clock }: Pick<StreamContext, 'session' | 'clock'>,
): RunFollower {
  const { conversationId } = options
  const inTurn = createSerialQueue()
  const closed = new AbortController()
  const nextStream = latest()
  let state = newWireState
  let followed: readonly string[] = []
  let stream: AgentRunStreamHandle | null = null
  let connection: RunConnection | null = null

  function setConnection(next: RunConnection) {
    if (next === connection) return
    connection = next
    options.onConnection?.(next)
  }

  /** Frames and pages that still wait for their turn go with the stream; the next one replays them. */
  function endStream() {
    nextStream.abort()
    stream?.close()
    stream = null
  }

  // `restart` is the reducer's wish for a fresh replay. Only the run it names subscribes from 0;
  // the others go on from their cursors. With run A known to 4 and run B to 7, a `reconnect_run`
  // for A subscribes A after 0 and B after 7.
  function openStream(restart?: AgentRunWireAction) {
    endStream()
    const signal = nextStream(closed.signal, session.signal)
    const fromStart = restart?.type === 'reconnect_run' ? restart.run_id : null
    setConnection(restart ? 'reconnecting' : 'connecting')
    stream = options.openStream({
      mode: conversationId ? 'chat' : 'global',
      conversationId,
      subscriptions: followed.map((runId) => ({
        runId,
        afterSeq: runId === fromStart ? 0 : runCursor(state, runId),
      })),
      afterStatusSeq: restart?.type === 'reconnect_status' ? 0 : state.status.cursor,
      onFrame(value) {
        if (concerns(value)) void inTurn(() => take({ kind: 'frame', value }, signal))
      },
      onError: () => setConnection('reconnecting'),
    })
  }

  // Frames about a run pass when that run is followed. Others pass when they name no conversation,
  // as a general error does, or the followed one; an owner's acknowledgement carries null and so
  // matches a follower without a conversation.
  const concerns = (frame: AgentRunFrame) =>
    'run_id' in frame && frame.run_id !== null
      ? followed.includes(frame.run_id)
      : !('conversation_id' in frame) || frame.conversation_id === (conversationId ?? null)

  async function take(input: AgentRunWireInput, signal: AbortSignal): Promise<void> {
    if (signal.aborted) return
    if (input.kind === 'frame') announce(input.value)
    const actions = apply(input)
    // An applied event proves that the way is open again, which also ends an 'offline' set while a
    // page could not be read.
    if (actions.some(({ type }) => type === 'apply_run')) setConnection('connected')
    for (const action of actions) {
      // Opening a new stream aborts this signal, so the `close` that follows a reconnection is
      // passed over.
      if (!signal.aborted) await recover(action, signal)
    }
  }

  function apply(input: AgentRunWireInput): readonly AgentRunWireAction[] {
    const step = reduceWireInput(state, input)
    // Stored before the callbacks run, so that a callback calling `follow` subscribes from the new
    // cursors.
    state = step.state
    for (const action of step.actions) {
      if (action.type === 'apply_run') options.onEvent(action.event)
      if (action.type === 'apply_status') options.onStatus?.(action.run)
    }
    return step.actions
  }

  function announce(frame: AgentRunFrame) {
    if (frame.type === 'agent_run_subscribe_ack') setConnection('connected')
    if (frame.type === 'agent_run_snapshot') options.onSnapshot?.(frame.run)
  }

  async function recover(action: AgentRunWireAction, signal: AbortSignal): Promise<void> {
    if (action.type === 'fetch_rest') await fillGap(action, signal)
    if (action.type === 'reconnect_run' || action.type === 'reconnect_status') openStream(action)
    // 1011 is final until `follow` opens a stream again; 1013 needs nothing here because its
    // reconnection came first.
    if (action.type === 'close' && action.code === 1011) {
      endStream()
      setConnection('offline')
    }
  }

  async function fillGap(gap: FetchRest, signal: AbortSignal): Promise<void> {
    // The cursor may have passed the start of this request, for example when held events were
    // released; the reducer would answer such a page with a resync.
    if (runCursor(state, gap.run_id) !== gap.after_seq) return
    const input = await readMissing(gap, signal).catch(() => null)
    if (input) await take(input, signal)
  }

  /** What comes later waits for it, however long the deployment is away. Fails when the stream ends. */
  async function readMissing(gap: FetchRest, signal: AbortSignal): Promise<AgentRunWireInput> {
    for (let attempt = 1; ; attempt += 1) {
      const waits = untilReturn(clock)
      try {
        return { kind: 'rest_page', value: await readPage(gap, signal) }
      } catch (error) {
        // Checked first, so that an aborted read is neither reported as an error nor shown as
        // offline.
        signal.throwIfAborted()
        // Reading again cannot help here, so a resync frame takes the page's place and the reducer
        // decides between a replay from the start and giving up.
        if (isReplayLost(error)) return { kind: 'frame', value: replayLost(gap.run_id) }
        setConnection('offline')
        options.onError?.(error)
      }
      await sleep(waits, backoff(attempt, READ_AGAIN), signal)
    }
  }

  const readPage = ({ run_id, after_seq, high_water }: FetchRest, signal: AbortSignal) =>
    options.readEvents(run_id, { afterSeq: after_seq, highWater: high_water }, signal)

  return {
    follow(runIds) {
      followed = [...runIds]
      // A conversation keeps its stream for the status feed even without runs. Without either
      // there is nothing to wait for, which counts as connected.
      if (conversationId || followed.length > 0) return openStream()
      endStream()
      setConnection('connected')
    },
    close() {
      closed.abort()
      endStream()
    },
  }
}

/** The deployment has no such events any more, or sends what cannot be one page of them. */
const isReplayLost = (error: unknown): boolean =>
  error instanceof InvalidAnswerError ||
  (isConflict(error) && error.code === 'replay_resync_required')

const replayLost = (runId: string): AgentRunFrame => ({
  v: 1,
  type: 'agent_run_resync',
  scope: 'run',
  run_id: runId,
  conversation_id: null,
  reason: 'replay_unavailable',
})
