import { WORKFLOW_STATUS } from '@renderer/features/workflowRuns'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'

interface WorkflowStateProps {
  workflow: Workflow
  isBuilderActive: boolean
  hasChanges: boolean
  /** Nobody can switch it on or off now. */
  disabled: boolean
  onActivate(isActive: boolean): void
}

/** Whether a workflow starts by itself, and which version does. */
export function WorkflowState(props: WorkflowStateProps) {
  const { workflow, isBuilderActive, hasChanges, disabled, onActivate } = props
  const { active_version_id: version, active_version_number: number, status } = workflow
  const isLive = status === 'live'
  if (isBuilderActive) {
    return (
      <p className="workflow-state" role="status">
        Builder is editing the workflow…
      </p>
    )
  }
  return (
    <div className="workflow-state">
      <Tooltip text="Active enables scheduled runs. Run starts the saved version once.">
        <SlideToggle
          className="slide-toggle--ink"
          label="Active workflow"
          checked={isLive}
          disabled={disabled || (!isLive && !version)}
          onChange={onActivate}
        />
        <b>{WORKFLOW_STATUS[status]}</b>
      </Tooltip>
      <span>{version ? `Saved version ${number}` : 'Not saved yet'}</span>
      {hasChanges && <span role="status">Unsaved changes</span>}
    </div>
  )
}
