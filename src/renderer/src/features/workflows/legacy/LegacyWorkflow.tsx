/*
 * Shows one workflow of the older API: its header and canvas, and beside them the panels for the
 * Builder, the details of a step and the runs. LegacyWorkflow reads the workflow and chooses
 * between waiting, failure and the open page, and OpenWorkflow keeps the state of that page, such
 * as the selected step. Which panel shows is up to the parent, through panel and onPanel. After a
 * save or a change by the Builder, the workflow is read again and the parent hears of it through
 * onChanged.
 */
import { useState } from 'react'
import { WorkflowCanvas } from '@renderer/features/workflowGraph'
import { WorkflowPanels } from '@renderer/features/workflowRuns'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { Tabs } from '@renderer/kit/controls/Tabs'
import { plainWords } from '@renderer/kit/lib/plainWords'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import type { OlderWorkflowApi } from '@renderer/services/loomwell/workflows/olderApi'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import { useResource } from '@renderer/services/reading/useResource'
import { WorkflowBuilderPanel } from '../builder/WorkflowBuilderPanel'
import '../editor/WorkflowEditor.css'
import { BUILDER_AT_WORK, WorkflowTitle } from '../editor/WorkflowHeader'
import type { ClearAction } from '../editorTypes'
import { DraftIssues } from './DraftIssues'
import { LegacyRuns } from './runs/LegacyRuns'
import { StepDetails } from './details/StepDetails'
import { useLegacySaving } from './useLegacySaving'
import { LEGACY_STATUS, wordLegacyFailure } from './wording'

/**
 * LegacyPanel is derived from these values, so a panel added here joins the type by itself, but
 * stays empty until OpenWorkflow has a branch for it.
 */
const PANELS = [
  { value: 'builder', label: 'Builder' },
  { value: 'details', label: 'Details' },
  { value: 'runs', label: 'Runs' },
] as const
export type LegacyPanel = (typeof PANELS)[number]['value']

interface LegacyWorkflowProps {
  api: OlderWorkflowApi
  id: string
  /** As it stands in the list. */
  known: Workflow | undefined
  /** Rises when somebody asks for the newest state. */
  refreshes: number
  panel: LegacyPanel
  /**
   * Also the key of the runs panel, so another id mounts that panel afresh.
   */
  linkedRunId: string | undefined
  onPanel(panel: LegacyPanel): void
  /** Its entry in the list says something else now. */
  onChanged(): void
}

/** One workflow: its steps, the Builder that changes them, and its runs. Show another one under another key. */
export function LegacyWorkflow(props: LegacyWorkflowProps) {
  const { api, id, known, refreshes } = props
  const resource = useResource((signal) => api.workflow(id, signal), {
    key: id,
    revision: refreshes,
  })
  // The entry from the list stands in until the read has answered, so the steps can show at once.
  const workflow = resource.data ?? known
  // Comes before the check for an error: when a read fails but the list has an entry, the page
  // stays and shows the failure above the canvas.
  if (workflow) return <OpenWorkflow {...props} workflow={workflow} resource={resource} />
  if (!resource.error) return <WaitingCard />
  return (
    <ReadFailure
      isAlone
      text={wordLegacyFailure(resource.error)}
      onRetry={() => void resource.refresh()}
    />
  )
}

interface OpenWorkflowProps extends LegacyWorkflowProps {
  /**
   * Unlike known, this is certain to be there, since the page is mounted only with a workflow.
   */
  workflow: Workflow
  resource: {
    error: Error | null
    refresh(): Promise<void>
    replace(workflow: Workflow): void
  }
}

function OpenWorkflow(props: OpenWorkflowProps) {
  const { api, workflow, resource, panel, linkedRunId, onPanel, onChanged } = props
  const { active_version_number: version, draft_graph: graph, id, status, title } = workflow
  // Null until somebody picks a step on the canvas. It may name a step that has since gone, so the
  // page uses selectedId instead.
  const [selected, setSelected] = useState<string | null>(null)
  const [isBuilderActive, setIsBuilderActive] = useState(false)
  // Comes from the Builder's panel and is spread onto the button in the tabs, which waits as long
  // as this is null.
  const [clearAction, setClearAction] = useState<ClearAction | null>(null)
  const saving = useLegacySaving(api, workflow, resource.refresh, (saved) => {
    // Puts the saved workflow on the page at once, without waiting for the read that follows.
    resource.replace(saved)
    // The Builder may have written meanwhile.
    void resource.refresh()
    onChanged()
  })
  const { isBusy, issues } = saving
  // Either sign is enough: the panel reports what the Builder does here, while draft_writer comes
  // with the workflow and counts even if the panel has reported nothing.
  const isLocked = isBuilderActive || workflow.draft_writer === 'builder'
  // The trigger can be selected like a step, so it is searched along with the nodes.
  const steps = graph ? [graph.trigger, ...graph.nodes] : []
  // With nothing selected this is the first node, or the trigger if there are no nodes. If “b” was
  // selected and has been deleted, the left side is false and the trigger takes over.
  const first = (selected === null && graph?.nodes[0]) || graph?.trigger
  // Looked up on each render, since a refresh may have removed the step. Empty when there is no
  // graph.
  const selectedId = (steps.find((step) => step.id === selected) ?? first)?.id ?? ''

  // The Builder's panel stays mounted and is only hidden, so it keeps its state and can go on
  // reporting while another tab is open; inert keeps the focus out of it meanwhile. Details and
  // runs are mounted only while their tab is open.
  return (
    <WorkflowPanels
      storageKey="loomwell.workflow-panel-width"
      resizeLabel="Resize Workflow panels"
      isSideShown
      side={
        <aside className="workflow-side" aria-label="Workflow editor panels">
          <Tabs
            label="Workflow editor panels"
            items={PANELS}
            value={panel}
            onChange={onPanel}
            keepsPanels
            actions={
              panel === 'builder' && (
                <Button variant="ghost" waiting={!clearAction} {...clearAction}>
                  Clear chat
                </Button>
              )
            }
          >
            <div className="workflow-view" hidden={panel !== 'builder'} inert={panel !== 'builder'}>
              <WorkflowBuilderPanel
                workflowId={id}
                protocol={2}
                readOnly={false}
                isSaving={isBusy}
                editorDirty={false}
                onActiveChange={setIsBuilderActive}
                onDraftChanged={() => {
                  // The call brings no draft along, so the new one has to be read.
                  void resource.refresh()
                  onChanged()
                }}
                onClearActionChange={setClearAction}
              />
            </div>
            {panel === 'details' && graph && (
              <StepDetails graph={graph} issues={issues} selectedId={selectedId} />
            )}
            {panel === 'runs' && (
              <LegacyRuns key={linkedRunId} api={api} workflowId={id} linkedRunId={linkedRunId} />
            )}
          </Tabs>
        </aside>
      }
    >
      <section className="workflow-page" aria-label={title}>
        <header className="workflow-header">
          <WorkflowTitle
            name={graph?.name ?? title}
            disabled={isLocked && BUILDER_AT_WORK}
            waiting={isBusy}
            onRename={saving.rename}
          />
          <StatusPill tone={status === 'live' ? 'good' : 'neutral'}>
            {plainWords(status, LEGACY_STATUS)}
            {version ? ` · v${version}` : ''}
          </StatusPill>
          <Button
            variant="primary"
            waiting={isBusy}
            disabled={isLocked && BUILDER_AT_WORK}
            onClick={saving.publish}
          >
            Publish
          </Button>
        </header>
        <div className="legacy-draft-state">
          <DraftIssues issues={issues} isLocked={isLocked} />
          <span>Draft</span>
        </div>
        {saving.error ? (
          <ReadFailure
            text={saving.error}
            tone="danger"
            retry="Refresh"
            onRetry={() => {
              // A failure of saving hides one of reading. It has to go first, or nobody would see
              // that this refresh has failed too.
              saving.clearError()
              void resource.refresh()
            }}
          />
        ) : (
          resource.error && (
            <ReadFailure
              text={wordLegacyFailure(resource.error)}
              onRetry={() => void resource.refresh()}
            />
          )
        )}
        {graph && (
          <WorkflowCanvas
            graph={graph}
            selectedNodeId={selectedId}
            onSelectNode={(step) => {
              // Opens the details as well, since a choice made beside another panel would show on
              // the canvas only.
              setSelected(step)
              onPanel('details')
            }}
          />
        )}
        <p className="legacy-foot">
          Describe your automation to the Builder. Review the graph, then publish when you’re ready.
        </p>
      </section>
    </WorkflowPanels>
  )
}
