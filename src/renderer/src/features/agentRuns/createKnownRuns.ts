import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import type {
  AgentRun,
  AgentRunStatusSummary,
} from '@renderer/services/loomwell/agentRuns/runRecords'
import { byLaunch, isOlder, newestFirst, withEvent, withSummary } from './agentRun'

/** What is known of the runs of one chat, or of a person, from whoever told it last. */
export interface KnownRuns {
  /** Null until the deployment has listed them. */
  listed(): readonly AgentRun[] | null
  run(id: string): AgentRun | undefined
  log(runId: string): readonly AgentRunEvent[]
  list(runs: readonly AgentRun[]): void
  /** Takes a record of the deployment, unless a newer one is known. */
  receive(run: AgentRun): void
  /** Events come in order, each once. */
  onEvent(event: AgentRunEvent): void
  /** Returns false for a run that nobody has heard of. */
  onStatus(summary: AgentRunStatusSummary): boolean
}

const NO_EVENTS: readonly AgentRunEvent[] = []

export function createKnownRuns(conversationId?: string): KnownRuns {
  const order = conversationId ? byLaunch : newestFirst
  const runs = new Map<string, AgentRun>()
  const logs = new Map<string, AgentRunEvent[]>()
  let listed: readonly AgentRun[] | null = null

  const belongs = (run: AgentRun) => !conversationId || run.conversation_id === conversationId

  function keepNewest(incoming: AgentRun): AgentRun {
    const known = runs.get(incoming.id)
    const run = known && isOlder(incoming, known) ? known : incoming
    runs.set(run.id, run)
    return run
  }

  /** What is told of a run leaves it where it stands in the list. */
  function amend(run: AgentRun) {
    runs.set(run.id, run)
    listed = listed?.map((entry) => (entry.id === run.id ? run : entry)) ?? null
  }

  return {
    listed: () => listed,
    run: (id) => runs.get(id),
    log: (runId) => logs.get(runId) ?? NO_EVENTS,
    list(incoming) {
      const unique = new Map(incoming.filter(belongs).map((run) => [run.id, keepNewest(run)]))
      listed = [...unique.values()].sort(order)
    },
    receive(incoming) {
      if (!belongs(incoming)) throw new Error('Agent Run response is outside the active scope.')
      const run = keepNewest(incoming)
      // In a person's history, a run that they clear stays as it was until they open it again.
      if (!listed || (!conversationId && run.working_list_cleared_at)) return
      listed = [...listed.filter(({ id }) => id !== run.id), run].sort(order)
    },
    onEvent(event) {
      const log = logs.get(event.run_id)
      if (log) log.push(event)
      else logs.set(event.run_id, [event])
      const run = runs.get(event.run_id)
      const told = run && withEvent(run, event)
      if (told && told !== run) amend(told)
    },
    onStatus(summary) {
      const run = runs.get(summary.id)
      if (run) amend(withSummary(run, summary))
      return run !== undefined
    },
  }
}
