/*
 * Loads one run, keeps it up to date by polling, and hands each snapshot to the open page. Until
 * the first snapshot is there, a waiting view shows progress or the error instead.
 */
import { useMemo } from 'react'
import { useSearchParams } from '@renderer/kit/router/Router'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { useResource } from '@renderer/services/reading/useResource'
import { WaitingWorkflow } from '../panels/WaitingWorkflow'
import { WorkflowBack } from '../WorkflowBack'
import { workflowBackTarget, workflowPath } from '../workflowPaths'
import { createRunLog } from './createRunLog'
import { OpenRun } from './OpenRun'
import './RunPage.css'

interface RunPageProps {
  api: WorkflowWorkspaceApi
  workflowId: string
  runId: string
}

/** One run of a workflow, followed step by step. */
export function RunPage({ api, workflowId, runId }: RunPageProps) {
  const [params] = useSearchParams()
  // Loading, polling and starting over must all act on the same log, so it is kept across renders.
  // Another run or API gets a new one.
  const log = useMemo(() => createRunLog(api, workflowId, runId), [api, workflowId, runId])
  const { data, error, loading, refresh } = useResource(log.load, {
    key: JSON.stringify([workflowId, runId]),
    remembered: `run ${workflowId} ${runId}`,
    pollMs: log.pollMs,
  })
  const back = workflowBackTarget(params.get('back'), workflowPath(workflowId, { view: 'log' }))
  const errorText = error ? formatLoomwellError(error) : ''

  // The log is set back before the refresh; the other way round, the read would still build on the
  // old one.
  async function readAgain() {
    log.startOver()
    await refresh()
  }

  // Data goes before the error: when a later poll fails, the run stays on screen and the error is
  // passed along with it.
  if (data) {
    return (
      <OpenRun api={api} snapshot={data} back={back} loadError={errorText} refresh={readAgain} />
    )
  }
  return (
    <WaitingWorkflow
      back={<WorkflowBack to={back}>Flow Log</WorkflowBack>}
      error={errorText}
      loading={loading}
      retry={() => void readAgain()}
    />
  )
}
