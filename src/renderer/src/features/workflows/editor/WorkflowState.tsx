/*
 * Shows whether a workflow is active, with the toggle for it, the number of the saved version and
 * whether changes are still unsaved. While the Builder works, one line of text replaces all of
 * this. The toggle only reports the wish through onActivate; what it shows comes from the
 * workflow's status.
 */
import { WORKFLOW_STATUS } from '@renderer/features/workflowRuns'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import type { Pressable } from '@renderer/kit/controls/pressable'
import { plainWords } from '@renderer/kit/lib/plainWords'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import { BUILDER_AT_WORK, SAVE_FIRST } from './WorkflowHeader'

interface WorkflowStateProps extends Pressable {
  workflow: Workflow
  isBuilderAtWork: boolean
  isMakingVersion: boolean
  hasChanges: boolean
  /** Some of them are only here yet. */
  isDirty: boolean
  onActivate(isActive: boolean): void
}

/** Whether a workflow starts by itself, and which version does. */
export function WorkflowState(props: WorkflowStateProps) {
  const { workflow, isBuilderAtWork, isMakingVersion, hasChanges, isDirty } = props
  const { disabled, waiting, onActivate } = props
  const { active_version_id: version, active_version_number: number, status } = workflow
  // Switching on needs a saved version, switching off does not: a live workflow without one can
  // still be stopped. Unsaved edits block both directions with SAVE_FIRST, and a disabled reason
  // from outside goes before it.
  const isLive = status === 'live'
  if (isBuilderAtWork) {
    return (
      <p className="workflow-state" role="status">
        {BUILDER_AT_WORK}
      </p>
    )
  }
  return (
    <div className="workflow-state">
      <span title="Active enables scheduled runs. Run starts the saved version once.">
        <SlideToggle
          className="slide-toggle--ink"
          label="Active workflow"
          checked={isLive}
          disabled={disabled || ((isDirty || (!isLive && !version)) && SAVE_FIRST)}
          waiting={waiting}
          onChange={onActivate}
        />
        <b>{plainWords(status, WORKFLOW_STATUS)}</b>
      </span>
      <span className="workflow-version">
        {version ? `Saved version ${number}` : 'Not saved yet'}
      </span>
      {(isMakingVersion || hasChanges) && (
        <span role="status">{isMakingVersion ? 'Saving…' : 'Unsaved changes'}</span>
      )}
    </div>
  )
}
