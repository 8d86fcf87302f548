import { useEffect } from 'react'
import { type IntentKeys, intentKeysOf } from '@renderer/services/saving/intentKeys'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { type Connection, useConnection } from '@renderer/services/session/connection'

/** For starting a workflow, so that it runs once although no answer came. */
export const runKeysOf = (connection: Connection, workflowId: string): IntentKeys =>
  intentKeysOf(connection, `run of workflow ${workflowId}`)

/** The person sees these runs, the newest of their workflows: whoever starts one of them now wants another run. */
export function useSeenRuns(runs: readonly Pick<WorkflowRun, 'workflow_id'>[] | undefined): void {
  const connection = useConnection()
  useEffect(() => {
    if (!connection) return
    for (const { workflow_id } of runs ?? []) runKeysOf(connection, workflow_id).settle()
  }, [connection, runs])
}
