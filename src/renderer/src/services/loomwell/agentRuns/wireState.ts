import type { AgentRunEvent } from './events'
import type { AgentRunFrameOf } from './frames'

/** How far a follower has come with one run. */
export interface RunProgress {
  /** The signatures of the applied events: event n stands at n - 1, so the length is the run's cursor. */
  readonly applied: readonly string[]
  /** Events that arrived before their turn, in order of arrival. */
  readonly ahead: readonly AgentRunFrameOf<'agent_run_event'>[]
  /** The last event of the replay under way; null until it is known. */
  readonly window: number | null
  readonly replayEnded: boolean
  /** Resynchronisations since the last completed replay. */
  readonly resyncs: number
}

/** How far a follower has come with the status feed of its conversation. */
export interface StatusProgress {
  readonly cursor: number
  readonly window: number | null
  readonly replayEnded: boolean
  readonly resyncs: number
}

export interface AgentRunWireState {
  readonly runs: Readonly<Record<string, RunProgress>>
  readonly status: StatusProgress
}

const UNKNOWN_REPLAY = { window: null, replayEnded: false } as const
const NEW_RUN: RunProgress = { applied: [], ahead: [], ...UNKNOWN_REPLAY, resyncs: 0 }

/** Knows nothing yet. A run's history enters through the reducer from its first event on. */
export const newWireState: AgentRunWireState = {
  runs: {},
  status: { cursor: 0, ...UNKNOWN_REPLAY, resyncs: 0 },
}

export const runProgress = (state: AgentRunWireState, runId: string): RunProgress =>
  state.runs[runId] ?? NEW_RUN

/** The number of the run's last applied event. */
export const runCursor = (state: AgentRunWireState, runId: string): number =>
  runProgress(state, runId).applied.length

export const withRun = (
  state: AgentRunWireState,
  runId: string,
  change: Partial<RunProgress>,
): AgentRunWireState => ({
  ...state,
  runs: { ...state.runs, [runId]: { ...runProgress(state, runId), ...change } },
})

export const withStatus = (
  state: AgentRunWireState,
  change: Partial<StatusProgress>,
): AgentRunWireState => ({ ...state, status: { ...state.status, ...change } })

/** Every subscription replays all its runs anew, each with a window of its own; what was applied stays known. */
export const onNewSubscription = (state: AgentRunWireState): AgentRunWireState => ({
  runs: Object.fromEntries(
    Object.entries(state.runs).map(([runId, run]) => [runId, { ...run, ...UNKNOWN_REPLAY }]),
  ),
  status: { ...state.status, ...UNKNOWN_REPLAY },
})

/** Two events are the same when their signatures are. */
export const signature = (event: AgentRunEvent): string => JSON.stringify(event)
