import { WORKFLOW_STATUS } from '@renderer/features/workflowRuns'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'

interface WorkflowStateProps {
  workflow: Workflow
  isBuilderAtWork: boolean
  isMakingVersion: boolean
  hasChanges: boolean
  /** Some of them are only here yet. */
  isDirty: boolean
  /** Nobody can switch it on or off now. */
  disabled: boolean
  onActivate(isActive: boolean): void
}

/** Whether a workflow starts by itself, and which version does. */
export function WorkflowState(props: WorkflowStateProps) {
  const { workflow, isBuilderAtWork, isMakingVersion, hasChanges, isDirty } = props
  const { disabled, onActivate } = props
  const { active_version_id: version, active_version_number: number, status } = workflow
  const isLive = status === 'live'
  if (isBuilderAtWork) {
    return (
      <p className="workflow-state" role="status">
        Builder is editing the workflow…
      </p>
    )
  }
  return (
    <div className="workflow-state">
      <Tooltip
        text={
          (isLive || version) && !isDirty
            ? 'Active enables scheduled runs. Run starts the saved version once.'
            : 'Save changes before running or activating.'
        }
      >
        <SlideToggle
          className="slide-toggle--ink"
          label="Active workflow"
          checked={isLive}
          disabled={disabled || (!isLive && !version)}
          onChange={onActivate}
        />
        <b>{WORKFLOW_STATUS[status]}</b>
      </Tooltip>
      <span className="workflow-version">
        {version ? `Saved version ${number}` : 'Not saved yet'}
      </span>
      {(isMakingVersion || hasChanges) && (
        <span role="status">{isMakingVersion ? 'Saving…' : 'Unsaved changes'}</span>
      )}
    </div>
  )
}
