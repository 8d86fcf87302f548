import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type {
  WorkflowRun,
  WorkflowRunEvent,
} from '@renderer/services/loomwell/workflows/runRecords'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { isRunOver, runIsLive } from '../runWording'

/** A run with what has happened up to its newest event. */
export interface RunSnapshot {
  run: WorkflowRun
  /** The version that runs. */
  graph: WorkflowGraph
  /** In their order, numbered from 1. Numbers are missing only where the deployment has lost events. */
  events: readonly WorkflowRunEvent[]
}

const POLL_MS = 2000
/** Others may answer a run that waits. */
const SLOW_POLL_MS = 5000

export interface RunLog {
  /**
   * Reads what is new. Where the log has a gap it fails, and the next attempt may find it filled. After a few
   * attempts it takes the log as it is, so that people can still see and stop their run.
   */
  load(signal: AbortSignal): Promise<RunSnapshot>
  /** When to read it again; null once nothing more happens. */
  pollMs(snapshot: RunSnapshot): number | null
  /** For whoever asks again: reads anew what the deployment has lost. */
  startOver(): void
}

/** The events up to a number, and fewer where some were lost. */
interface ReadEvents {
  readonly events: readonly WorkflowRunEvent[]
  readonly end: number
}

const NOTHING: ReadEvents = { events: [], end: 0 }
const PAGE = 100
/** As many requests as a browser sends at once. */
const PAGES_AT_ONCE = 6
/** After so many attempts people see a log with its gap. */
const ATTEMPTS = 2

const hasGap = ({ events, end }: ReadEvents) => events.length < end

export const isLogIncomplete = ({ events, run }: Pick<RunSnapshot, 'events' | 'run'>): boolean =>
  hasGap({ events, end: run.event_seq ?? 0 })

type RunApi = Pick<WorkflowWorkspaceApi, 'getRun' | 'definition' | 'events'>

export function createRunLog(api: RunApi, workflowId: string, runId: string): RunLog {
  let graph: WorkflowGraph | null = null
  let known = NOTHING
  let isBehind = false
  /** Attempts that have found a gap, one after the other. */
  let failedAttempts = 0

  /** The pages of a long log come side by side. One that does not join the page before it is read again. */
  async function readWithoutGap(to: number, signal: AbortSignal): Promise<ReadEvents> {
    const events = [...known.events]
    while (events.length < to) {
      const from = events.length
      const missing = Math.ceil((to - from) / PAGE)
      const starts = Array.from(
        { length: Math.min(missing, PAGES_AT_ONCE) },
        (_, page) => from + page * PAGE,
      )
      const [first, ...others] = await Promise.all(
        starts.map((after) => api.events(runId, after, to, signal)),
      )
      if (!first?.events.length || first.next_seq <= from)
        throw gapFound('The flow log did not advance. Retry to reconnect.')
      for (const event of first.events) {
        if (event.seq !== events.length + 1 || event.workflow_run_id !== runId)
          throw gapFound('The flow log is incomplete. Retry to reconnect.')
        events.push(event)
      }
      for (const event of others.flatMap((page) => page.events))
        if (event.seq === events.length + 1 && event.workflow_run_id === runId) events.push(event)
    }
    return { events, end: to }
  }

  function gapFound(message: string): Error {
    failedAttempts += 1
    return new Error(message)
  }

  /** The last page is read again each time: what is missing there may only be late. */
  async function readWhatIsLeft(to: number, signal: AbortSignal): Promise<ReadEvents> {
    let end = Math.max(0, known.end - PAGE)
    const events = known.events.filter(({ seq }) => seq <= end)
    while (end < to) {
      const page = await api.events(runId, end, to, signal)
      const from = end
      for (const event of page.events) {
        if (event.seq <= end || event.workflow_run_id !== runId) continue
        events.push(event)
        end = event.seq
      }
      end = Math.max(end, page.next_seq)
      if (end === from) break
    }
    return { events, end: to }
  }

  async function readEvents(to: number, signal: AbortSignal): Promise<ReadEvents> {
    isBehind = known.end > to
    if (isBehind) throw new Error('The run snapshot is behind its log. Retry to reconnect.')
    const isGapTaken = hasGap(known) || failedAttempts >= ATTEMPTS
    if (!isGapTaken && known.end === to) return known
    const read = await (isGapTaken ? readWhatIsLeft(to, signal) : readWithoutGap(to, signal))
    failedAttempts = 0
    return read
  }

  async function readRun(signal: AbortSignal) {
    const run = await api.getRun(runId, signal)
    if (run.workflow_id !== workflowId)
      throw new InvalidAnswerError('This run belongs to another workflow.')
    return { run, read: await readEvents(run.event_seq ?? 0, signal) }
  }

  return {
    pollMs: ({ run }) => (isRunOver(run) ? null : runIsLive(run) ? POLL_MS : SLOW_POLL_MS),
    startOver() {
      if (hasGap(known)) failedAttempts = ATTEMPTS
      if (isBehind || hasGap(known)) known = NOTHING
    },
    async load(signal) {
      const [{ run, read }, definition] = await Promise.all([
        readRun(signal),
        graph ?? api.definition(runId, signal),
      ])
      signal.throwIfAborted()
      graph = definition
      known = read
      return { run, graph, events: read.events }
    },
  }
}
