import { latest } from '@shared/async/latest'
import { createSerialQueue } from '@shared/async/queue'
import { withTimeLimit } from '@shared/async/timeLimit'
import { InvalidAnswerError } from '../invalidAnswer'
import type { StreamContext } from '../streamContext'
import { LoomwellHttpError } from '../transport'
import type { BackgroundRunClient } from './client'
import type { AgentRunEvent } from './events'
import type { AgentRunFrame } from './frames'
import type { AgentRun, AgentRunStatusSummary } from './records'
import { reduceWireInput, type AgentRunWireAction, type AgentRunWireInput } from './reducer'
import type { AgentRunStreamHandle, AgentRunStreamOptions } from './stream'
import { newWireState, runCursor } from './wireState'

const READ_LIMIT_MS = 30_000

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
  /** A page of events could not be read. */
  onError?(error: unknown): void
}

export interface RunFollower {
  /** Follows exactly these runs live, each from where it is known. */
  follow(runIds: readonly string[]): void
  /** Reads what is not known yet of a run that is not followed live. */
  readHistory(runId: string): Promise<void>
  close(): void
}

/** Carries out what the reducer decides, one input after the other. */
export function createRunFollower(
  options: RunFollowerOptions,
  { session, clock }: Pick<StreamContext, 'session' | 'clock'>,
): RunFollower {
  const { conversationId, onConnection } = options
  const inTurn = createSerialQueue()
  const closed = new AbortController()
  const nextStream = latest()
  let state = newWireState
  let followed: readonly string[] = []
  let stream: AgentRunStreamHandle | null = null

  /** Frames and pages that still wait for their turn go with the stream; the next one replays them. */
  function endStream() {
    nextStream.abort()
    stream?.close()
    stream = null
  }

  function openStream(restart?: AgentRunWireAction) {
    endStream()
    const signal = nextStream(closed.signal, session.signal)
    const fromStart = restart?.type === 'reconnect_run' ? restart.run_id : null
    onConnection?.(restart ? 'reconnecting' : 'connecting')
    stream = options.openStream({
      mode: conversationId ? 'chat' : 'global',
      conversationId,
      subscriptions: followed.map((runId) => ({
        runId,
        afterSeq: runId === fromStart ? 0 : runCursor(state, runId),
      })),
      afterStatusSeq: restart?.type === 'reconnect_status' ? 0 : state.status.cursor,
      onFrame: (value) => void inTurn(() => take({ kind: 'frame', value }, signal)),
      onError: () => onConnection?.('reconnecting'),
    })
  }

  async function take(input: AgentRunWireInput, signal: AbortSignal): Promise<void> {
    if (signal.aborted) return
    if (input.kind === 'frame') announce(input.value)
    const step = reduceWireInput(state, input)
    state = step.state
    for (const action of step.actions) {
      if (action.type === 'apply_run') options.onEvent(action.event)
      else if (action.type === 'apply_status') options.onStatus?.(action.run)
      else if (!signal.aborted) await recover(action, signal)
    }
  }

  function announce(frame: AgentRunFrame) {
    if (frame.type === 'agent_run_subscribe_ack') onConnection?.('connected')
    if (frame.type === 'agent_run_snapshot') options.onSnapshot?.(frame.run)
  }

  async function recover(action: AgentRunWireAction, signal: AbortSignal): Promise<void> {
    if (action.type === 'fetch_rest') {
      await readPage(action.run_id, action.after_seq, signal, action.high_water)
    }
    if (action.type === 'reconnect_status') openStream(action)
    if (action.type === 'reconnect_run' && followed.includes(action.run_id)) openStream(action)
    if (action.type === 'close' && action.code === 1011) {
      endStream()
      onConnection?.('offline')
    }
  }

  async function readPage(
    runId: string,
    afterSeq: number,
    signal: AbortSignal,
    highWater?: number,
  ): Promise<void> {
    if (runCursor(state, runId) !== afterSeq) return
    const read = (limited: AbortSignal) =>
      options.readEvents(runId, { afterSeq, highWater }, limited)
    let input: AgentRunWireInput
    try {
      const value = await withTimeLimit(clock, READ_LIMIT_MS, read, signal)
      input = { kind: 'rest_page', value }
    } catch (error) {
      if (signal.aborted) return
      if (!isReplayLost(error)) {
        onConnection?.('offline')
        options.onError?.(error)
        return
      }
      input = { kind: 'frame', value: replayLost(runId) }
    }
    await take(input, signal)
  }

  return {
    follow(runIds) {
      followed = [...runIds]
      if (conversationId || followed.length > 0) return openStream()
      endStream()
      onConnection?.('connected')
    },
    async readHistory(runId) {
      if (followed.includes(runId)) return
      const signal = AbortSignal.any([closed.signal, session.signal])
      await inTurn(() => readPage(runId, runCursor(state, runId), signal))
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
  (error instanceof LoomwellHttpError &&
    error.httpStatus === 409 &&
    error.code === 'replay_resync_required')

const replayLost = (runId: string): AgentRunFrame => ({
  v: 1,
  type: 'agent_run_resync',
  scope: 'run',
  run_id: runId,
  conversation_id: null,
  reason: 'replay_unavailable',
})
