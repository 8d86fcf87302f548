import { useEffect } from 'react'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { createIntentKeys, type IntentKeys } from '@renderer/services/saving/intentKeys'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'

type SeenRun = Pick<WorkflowRun, 'accepted_at' | 'source_kind' | 'workflow_id'>

/** How people start one workflow. */
interface RunStarts extends Pick<IntentKeys, 'send'> {
  /** If this can be the run whose answer was lost, whoever starts the workflow now wants another one. */
  see(run: SeenRun): void
}

/** The clocks of a deployment and of its people may differ by so much. */
const CLOCK_TOLERANCE_MS = 60_000

function createRunStarts({ clock }: Connection): RunStarts {
  const keys = createIntentKeys()
  let first = { key: '', atMs: 0 }
  return {
    send: (intent, write) =>
      keys.send(intent, (key) => {
        if (key !== first.key) first = { key, atMs: clock.now() }
        return write(key)
      }),
    see({ accepted_at, source_kind }) {
      const isYounger = Date.parse(accepted_at ?? '') > first.atMs - CLOCK_TOLERANCE_MS
      if (source_kind === 'manual' && isYounger) keys.settle()
    },
  }
}

const startsOf = onePerConnection(() => new Map<string, RunStarts>())

/** They last as long as the session: a workflow runs once although no answer came. */
export function runStartsOf(connection: Connection, workflowId: string): RunStarts {
  const all = startsOf(connection)
  const starts = all.get(workflowId) ?? createRunStarts(connection)
  all.set(workflowId, starts)
  return starts
}

/** The person sees these runs. */
export function useSeenRuns(runs: readonly SeenRun[] | undefined): void {
  const connection = useConnection()
  useEffect(() => {
    if (!connection) return
    for (const run of runs ?? []) runStartsOf(connection, run.workflow_id).see(run)
  }, [connection, runs])
}
