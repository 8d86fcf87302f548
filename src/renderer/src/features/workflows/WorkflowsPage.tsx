/*
 * Decides which workflow screen an address gets. Until the connection, the protocol and the answer
 * about the command centre are known, a waiting card stands in; without a command centre the
 * legacy page takes over. Otherwise the query and the route parameters choose between a run, the
 * editor and the list, which work through one API object. A link that names just a run is resolved
 * by reading that run first.
 */
import { useMemo } from 'react'
import { RunPage, runPath, WorkflowFeedback } from '@renderer/features/workflowRuns'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { Redirect, useParams, useSearchParams } from '@renderer/kit/router/Router'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import {
  createWorkflowWorkspaceApi,
  type WorkflowProtocol,
  type WorkflowWorkspaceApi,
} from '@renderer/services/loomwell/workflows/workspaceApi'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import {
  useWorkflowCommandCentre,
  useWorkflowProtocol,
} from '@renderer/services/session/workflowCapabilities'
import { useResource } from '@renderer/services/reading/useResource'
import { CommandCentre } from './list/CommandCentre'

/** With its canvas it is the largest part by far. */
const WorkflowEditorPage = lazyPage(
  async () => (await import('./editor/WorkflowEditorPage')).WorkflowEditorPage,
)

/** Only older deployments need it. */
const LegacyWorkflowsPage = lazyPage(
  async () => (await import('./legacy/LegacyWorkflowsPage')).LegacyWorkflowsPage,
)

/** Everything about workflows: the list, one of them, or one of its runs. */
export function WorkflowsPage() {
  const connection = useConnection()
  const protocol = useWorkflowProtocol()
  const hasCommandCentre = useWorkflowCommandCentre()
  // Null means not known yet, false is an answer: testing null first keeps the legacy page from
  // flashing up while the capability is still being found out.
  if (!connection || protocol === null || hasCommandCentre === null) return <WaitingCard />
  if (!hasCommandCentre) return <LegacyWorkflowsPage connection={connection} />
  return <WorkflowWorkspace connection={connection} protocol={protocol} />
}

interface WorkflowWorkspaceProps {
  connection: Connection
  protocol: WorkflowProtocol
}

function WorkflowWorkspace({ connection, protocol }: WorkflowWorkspaceProps) {
  const { workflowId, runId } = useParams()
  const [params] = useSearchParams()
  const api = useMemo(
    () => createWorkflowWorkspaceApi(connection.transport, protocol),
    [connection, protocol],
  )
  // The query goes before the path, so a `run_id` wins even where the path names a workflow.
  const linkedRun = params.get('run_id')
  if (linkedRun) return <RunDeepLink key={linkedRun} api={api} runId={linkedRun} />
  // Keyed by its id, a page is mounted anew when the address moves to another run, and takes no
  // local state along.
  if (workflowId && runId) return <RunPage key={runId} {...{ api, workflowId, runId }} />
  if (workflowId)
    return <WorkflowEditorPage key={workflowId} {...{ connection, api, workflowId }} />
  return <CommandCentre api={api} />
}

/** Older links name only the run. */
function RunDeepLink({ api, runId }: { api: WorkflowWorkspaceApi; runId: string }) {
  const { data: run, error, loading, refresh } = useResource((signal) => api.getRun(runId, signal))
  // Run `r1` of workflow `w1` leads to `/workflows/w1/runs/r1`. The new address has no `run_id`,
  // so it does not end up here again.
  if (run) return <Redirect to={runPath({ workflow_id: run.workflow_id, id: runId })} />
  return (
    <div className="workflow-link">
      <WorkflowFeedback
        error={error ? formatLoomwellError(error) : ''}
        loading={loading}
        retry={() => void refresh()}
      />
    </div>
  )
}
