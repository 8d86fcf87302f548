import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type {
  WorkflowRun,
  WorkflowRunEvent,
} from '@renderer/services/loomwell/workflows/runRecords'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'

/** A run with everything that has happened up to its newest event. */
export interface RunSnapshot {
  run: WorkflowRun
  /** The version that runs. */
  graph: WorkflowGraph
  /** Numbered from 1, without a gap. */
  events: readonly WorkflowRunEvent[]
}

export interface RunLog {
  /** Reads what is new. Where the log has a gap it fails, and the next attempt may find it filled. */
  load(signal: AbortSignal): Promise<RunSnapshot>
  /** Forgets what the deployment has no more, for whoever asks again. */
  startOver(): void
}

const PAGE = 100
/** As many requests as a browser sends at once. */
const PAGES_AT_ONCE = 6

type RunApi = Pick<WorkflowWorkspaceApi, 'getRun' | 'definition' | 'events'>

export function createRunLog(api: RunApi, workflowId: string, runId: string): RunLog {
  let known: Pick<RunSnapshot, 'graph' | 'events'> | null = null
  let isBehind = false

  /** The pages of a long log come side by side. One that does not join the page before it is read again. */
  async function readEvents(to: number, signal: AbortSignal): Promise<readonly WorkflowRunEvent[]> {
    const before = known?.events ?? []
    isBehind = before.length > to
    if (isBehind) throw new Error('The run snapshot is behind its log. Retry to reconnect.')
    if (before.length === to) return before
    const events = [...before]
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
        throw new Error('The flow log did not advance. Retry to reconnect.')
      for (const event of first.events) {
        if (event.seq !== events.length + 1 || event.workflow_run_id !== runId)
          throw new Error('The flow log is incomplete. Retry to reconnect.')
        events.push(event)
      }
      for (const event of others.flatMap((page) => page.events))
        if (event.seq === events.length + 1 && event.workflow_run_id === runId) events.push(event)
    }
    return events
  }

  async function readRun(signal: AbortSignal) {
    const run = await api.getRun(runId, signal)
    if (run.workflow_id !== workflowId)
      throw new InvalidAnswerError('This run belongs to another workflow.')
    return { run, events: await readEvents(run.event_seq ?? 0, signal) }
  }

  return {
    startOver() {
      if (isBehind && known) known = { ...known, events: [] }
    },
    async load(signal) {
      const [{ run, events }, graph] = await Promise.all([
        readRun(signal),
        known?.graph ?? api.definition(runId, signal),
      ])
      signal.throwIfAborted()
      known = { graph, events }
      return { run, ...known }
    },
  }
}
