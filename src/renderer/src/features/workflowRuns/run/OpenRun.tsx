/*
 * Lays out one opened run: header, graph and trace in the main area, with the details of the
 * selected step beside them. The snapshot comes from above; the view, the node states and the
 * commands are derived from it here and handed down, so that the parts show the same state.
 * Selection and highlight are kept at this level because the graph and the trace share them. Every
 * refresh button passes through one function, which reads the run first and settles the last
 * command after that.
 */
import { useMemo, useRef, useState } from 'react'
import { WorkflowCanvas } from '@renderer/features/workflowGraph'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { useWorkflowReviews } from '@renderer/services/session/workflowCapabilities'
import { executionNodeStates } from '../executionNodeStates'
import { WorkflowPanels } from '../panels/WorkflowPanels'
import { WorkflowFeedback } from '../WorkflowFeedback'
import { CommandOutcome } from './CommandOutcome'
import { isLogIncomplete, type RunSnapshot } from './createRunLog'
import { RetryDialog } from './RetryDialog'
import { RunHeader } from './RunHeader'
import { inspectorName, RunInspector } from './RunInspector'
import { RunTrace } from './RunTrace'
import { canInspect, runView } from './runView'
import { useSeenRuns } from '../runStarts'
import { useRunCommands } from './useRunCommands'
import { useRunSelection } from './useRunSelection'

interface OpenRunProps {
  api: WorkflowWorkspaceApi
  snapshot: RunSnapshot
  /** Where the person came from. */
  back: string
  /** Why the newest state is not known. */
  loadError: string
  /**
   * Besides the buttons, the commands use this to read the run again.
   */
  refresh(): Promise<void>
}

export function OpenRun({ api, snapshot, back, loadError, refresh }: OpenRunProps) {
  const { events, graph, run } = snapshot
  const page = useRef<HTMLDivElement>(null)
  // A snapshot can be shown together with a load error. The page then keeps the last known state
  // on screen, and the parts word it as unconfirmed.
  const isConnected = loadError === ''
  const hasReviews = useWorkflowReviews()
  const view = useMemo(() => runView(snapshot), [snapshot])
  // The connection is one of the inputs, so the states are worked out again when it drops, even if
  // the snapshot stays the same.
  const nodeStates = useMemo(
    () => executionNodeStates(graph, run, events, isConnected),
    [graph, run, events, isConnected],
  )
  // Not knowing yet whether there are reviews counts as having none here. The header gets the null
  // itself, because it tells the two cases apart.
  const { selectedId, select, close } = useRunSelection(snapshot, view, hasReviews === true, page)
  const [highlightedId, setHighlightedId] = useState<string | null>(null)
  const [isRetryAsked, setIsRetryAsked] = useState(false)
  const commands = useRunCommands({ api, run, page, refresh })
  // The array is memoized because a literal would be a new one at each render, which an effect
  // depending on it would take for a change.
  useSeenRuns(useMemo(() => [run], [run]))
  // The retry dialog shows the command's error itself, so the page leaves it out while the dialog
  // is open.
  const commandError = isRetryAsked ? '' : commands.error
  // Without a connection the load error is the notice to show; a gap is reported only once reading
  // works.
  const hasGap = isConnected && isLogIncomplete(snapshot)

  // Settling waits for the read, so that the verdict on the last command is not dropped while the
  // old state is still shown. If the refresh rejects, nothing is settled.
  async function readAgain() {
    await refresh()
    commands.settle()
  }
  // A run that asks for confirmation gets the dialog, which sends the retry with its confirmation
  // flag. Any other run is retried at once, without that flag.
  function retry() {
    if (run.retry_requires_confirmation) setIsRetryAsked(true)
    else commands.send('retry')
  }
  // The graph uses this to ignore clicks on steps with nothing to show, the trace to choose
  // between a button and plain text.
  const canOpen = (id: string) => canInspect(snapshot, id, hasReviews === true)

  // The inspector's key joins run and step: selecting another step mounts a fresh panel, so
  // nothing typed or loaded for the previous one carries over.
  return (
    <WorkflowPanels
      ref={page}
      storageKey="loomwell.workflow-thread-width"
      resizeLabel={`Resize ${inspectorName(graph, selectedId)}`}
      isSideShown={selectedId !== null}
      side={
        selectedId !== null && (
          <RunInspector
            key={`${run.id} ${selectedId}`}
            api={api}
            snapshot={snapshot}
            nodeId={selectedId}
            reachedId={view.reachedId}
            isConnected={isConnected}
            refresh={() => void readAgain()}
            onClose={close}
          />
        )
      }
    >
      <section className="workflow-page run-page" aria-label={graph.name}>
        <RunHeader
          snapshot={snapshot}
          view={view}
          commands={commands}
          back={back}
          isConnected={isConnected}
          hasReviews={hasReviews}
          selectedId={selectedId}
          onSelect={select}
          onRetry={retry}
          onRefresh={() => void readAgain()}
        />
        <CommandOutcome text={commands.announcement} />
        {(loadError || hasGap || commandError) && (
          <div className="run-notices">
            <WorkflowFeedback
              error={loadError}
              loading={false}
              stale
              retry={() => void readAgain()}
            />
            <WorkflowFeedback
              error={hasGap ? 'The flow log is incomplete: some of its entries are missing.' : ''}
              loading={false}
              retry={() => void readAgain()}
            />
            <WorkflowFeedback
              tone="danger"
              error={commandError}
              loading={false}
              retry={() => void readAgain()}
            />
          </div>
        )}
        <WorkflowCanvas
          graph={graph}
          selectedNodeId={selectedId}
          followedNodeId={run.current_node_id ?? view.reachedId}
          highlightedNodeId={highlightedId}
          nodeStates={nodeStates}
          executedPaths={view.paths}
          onSelectNode={(id) => canOpen(id) && select(id)}
        />
        <RunTrace
          snapshot={snapshot}
          isConnected={isConnected}
          selectedId={selectedId}
          canOpen={canOpen}
          onSelect={select}
          onHighlight={setHighlightedId}
        />
      </section>
      {isRetryAsked && (
        <RetryDialog
          snapshot={snapshot}
          commands={commands}
          onClose={() => setIsRetryAsked(false)}
        />
      )}
    </WorkflowPanels>
  )
}
