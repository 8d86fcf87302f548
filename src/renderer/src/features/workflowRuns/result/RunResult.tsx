/*
 * Shows the final result of a run at one of its end nodes, or a note on why there is none. The
 * text comes with the run itself and is shown at once; RecordedResult then reads the fuller result
 * with its activities and puts that in its place. If this reading fails or brings nothing, the
 * plain text stays, with a note or a retry below it. The refresh button in the header calls the
 * owner's onRefresh, whereas the retry repeats just the reading of the activities.
 */
import { RefreshCw } from 'lucide-react'
import { workflowNodeTitle } from '@renderer/features/workflowGraph'
import { AgentRunAnswer } from '@renderer/features/agentRuns'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import type { EndNode } from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { useResource } from '@renderer/services/reading/useResource'
import { isRunOver, runSourceLabel } from '../runWording'
import { WorkflowResultMessage } from '../WorkflowResultMessage'

interface RunResultProps {
  api: Pick<WorkflowWorkspaceApi, 'result'>
  run: WorkflowRun
  /** One of the outcomes. */
  node: EndNode
  /** The run has come to this one. */
  isReached: boolean
  onRefresh(): void
  onClose(): void
}

/** What a run has brought at one of its outcomes. */
export function RunResult({ api, run, node, isReached, onRefresh, onClose }: RunResultProps) {
  // Decides on two things: the refresh button goes once the run is over, and whyEmpty words an
  // unreached outcome as final or as still to come.
  const isOver = isRunOver(run)
  const place = `${runSourceLabel(run.source_kind)} Run · ${workflowNodeTitle(node)}`
  return (
    <section className="run-side" aria-label="Workflow final result">
      <PanelHeader
        title="Final result"
        subtitle={`${place} · Version ${run.version_number}`}
        close={{ label: 'Close final result', onClick: onClose }}
      >
        {!isOver && (
          <PanelTool label="Refresh final result" onClick={onRefresh}>
            <RefreshCw />
          </PanelTool>
        )}
      </PanelHeader>
      <div className="run-side-body">
        {isReached && run.final_result ? (
          <article aria-label="Final result message">
            <RecordedResult api={api} run={run} finalText={run.final_result} />
          </article>
        ) : (
          <p className="workflow-note">{whyEmpty(isReached, isOver)}</p>
        )}
      </div>
    </section>
  )
}

/**
 * Asked when the outcome was not reached or the run has no final text. Being reached is tested
 * first, since it explains the gap whether or not the run is over.
 */
function whyEmpty(isReached: boolean, isOver: boolean): string {
  if (isReached) return 'This run completed without a final result.'
  return isOver
    ? 'This outcome was not reached in this run.'
    : 'The final result will appear when this outcome is reached.'
}

/**
 * Kept outside the component so that the answer gets the same object on each render.
 */
const NO_LINKS = {}

/** With all that the run did on the way, as far as the deployment has kept it. */
function RecordedResult({
  api,
  run,
  finalText,
}: Pick<RunResultProps, 'api' | 'run'> & { finalText: string }) {
  const { data, error, loading, refresh } = useResource(
    async (signal) => {
      // Both ids must match before anything is shown. A mismatch is thrown and so ends in the
      // error branch below, with the final text still in view; an empty result skips the check.
      const result = await api.result(run.id, signal)
      if (result && (result.workflow_run_id !== run.id || result.workflow_id !== run.workflow_id))
        throw new InvalidAnswerError('The result belongs to another Workflow Run.')
      // Wrapped so that a reading that brought no result still gives an object. That tells
      // "nothing kept" from "not read yet", and the last note below depends on it.
      return { result }
    },
    { key: run.id, isFixed: true },
  )
  // The full message replaces the plain text and the notes altogether, so the final text is not
  // shown twice.
  if (data?.result) return <WorkflowResultMessage result={data.result} />
  return (
    <>
      <AgentRunAnswer text={finalText} links={NO_LINKS} />
      {loading && <p className="workflow-note">Loading recorded activities…</p>}
      {error && (
        <ReadFailure
          text="Recorded activities could not be loaded."
          retry="Retry activities"
          onRetry={() => void refresh()}
        />
      )}
      {data && (
        <p className="workflow-note">
          Consolidated activities are not available on this Deployment yet.
        </p>
      )}
    </>
  )
}
