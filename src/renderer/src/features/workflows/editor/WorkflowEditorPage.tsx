/*
 * Opens an editor for one workflow and shows either the workspace or a waiting view. The editor
 * brings two stores: its own holds the workflow, and that of its resource tells of loading and
 * errors. As soon as there is a workflow, OpenWorkflow takes over, and until then the waiting view
 * offers a retry through editor.refresh().
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { WaitingWorkflow, workflowBackTarget, WorkflowBack } from '@renderer/features/workflowRuns'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { useSearchParams } from '@renderer/kit/router/Router'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import { openWorkflowEditor } from './createWorkflowEditor'
import { OpenWorkflow } from './OpenWorkflow'
import './WorkflowEditor.css'

interface WorkflowEditorPageProps {
  connection: Connection
  api: WorkflowWorkspaceApi
  workflowId: string
}

/** One workflow: its steps, its draft and its runs. */
export function WorkflowEditorPage({ connection, api, workflowId }: WorkflowEditorPageProps) {
  // The memo keeps one editor across renders. Without it each render would open another one with
  // empty stores.
  const editor = useStarted(
    useMemo(() => openWorkflowEditor(connection, api, workflowId), [connection, api, workflowId]),
  )
  const workflow = useStore(editor.store, (state) => state.workflow)
  const { error, loading } = useStore(editor.resource.store)
  const [params] = useSearchParams()
  const back = workflowBackTarget(params.get('back'))
  const loadError = error ? formatLoomwellError(error) : ''
  // The workflow is checked before error and loading, so a failed refresh leaves it on screen and
  // only hands the message on as loadError.
  if (workflow) {
    return <OpenWorkflow {...{ editor, api, workflow, back, loadError }} />
  }
  return (
    <WaitingWorkflow
      back={<WorkflowBack to={back} />}
      error={loadError}
      loading={loading}
      retry={() => void editor.refresh()}
    />
  )
}
