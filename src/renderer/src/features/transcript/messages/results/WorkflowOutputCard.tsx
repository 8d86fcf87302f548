/*
 * Presents a workflow that a turn produced, as one of three cards: a plain notice when details are
 * unavailable, a draft, or an available workflow. The validation line tells how things stood at
 * the time of the turn, while the Save action depends on the workflow as it is read now. That
 * reading and saving belongs to SavableActions, which creates one save store per mount and renders
 * from it. It is used only when the workflow is available, can be opened and there is a
 * connection.
 */
import { counted } from '@shared/text/counted'
import { Workflow } from 'lucide-react'
import { type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import type { WorkflowOutput } from '../../turnWork/records'
import { type AvailableWorkflow, createWorkflowSave, savableSource } from './createWorkflowSave'
import './resultCard.css'
import './WorkflowOutputCard.css'

/**
 * Leaves the draft and available outputs, the ones that validationStatus can describe.
 */
type ReadableOutput = Exclude<WorkflowOutput, { availability: 'unavailable' }>

interface WorkflowOutputCardProps {
  output: WorkflowOutput
  onOpenWorkflow?: (workflowId: string) => void
  /** Shows the document from which the workflow is read. */
  onInspectSource?: (output: AvailableWorkflow, event: MouseEvent) => void
}

/** How the workflow stood when the turn wrote it. */
function validationStatus(output: ReadableOutput) {
  const { availability, action, validation_state, issue_count } = output
  // Only a draft tells its own action here: a validated draft with the action "created" reads
  // "Validated when created", whereas an available workflow always reads "edited".
  const change = availability === 'draft' ? action : 'edited'
  const issues = counted(issue_count, 'issue')
  const labels = {
    validated: `Validated when ${change}`,
    invalid: `Invalid when ${change} · ${issues}`,
    pending: 'Validation was pending when edited',
    error: 'Validation returned an error when edited',
    missing: 'Source was missing when checked',
  }
  // Pending and missing are not marked as problems; they keep the plain style.
  const isFailure = validation_state === 'invalid' || validation_state === 'error'
  return { label: labels[validation_state], isFailure }
}

/** A workflow that a turn drafted or edited. */
export function WorkflowOutputCard({
  output,
  onOpenWorkflow,
  onInspectSource,
}: WorkflowOutputCardProps) {
  const connection = useConnection()
  if (output.availability === 'unavailable')
    return (
      <section
        className="result-card workflow-output workflow-output--unavailable"
        aria-label="Workflow unavailable"
        aria-disabled="true"
      >
        <Workflow aria-hidden="true" />
        <div className="result-card-text">
          <small className="workflow-output-kind">Workflow</small>
          <span>Details unavailable</span>
        </div>
      </section>
    )

  const isDraft = output.availability === 'draft'
  const kind = isDraft ? 'Workflow Draft' : 'Workflow'
  const { label, isFailure } = validationStatus(output)
  function view(event: MouseEvent) {
    // Opening the workflow wins over inspecting its source when both handlers are given. A draft
    // has no source to inspect, so it can only be opened.
    if (onOpenWorkflow) onOpenWorkflow(output.workflow_id)
    else if (output.availability === 'available') onInspectSource?.(output, event)
  }
  // This condition mirrors the branches of view, so no button appears that would do nothing when
  // pressed. A draft without onOpenWorkflow therefore gets none.
  const viewButton = (onOpenWorkflow || (!isDraft && onInspectSource)) && (
    <Button onClick={view}>View</Button>
  )
  // SavableActions takes its output once, at mounting, so the serialized output serves as its key
  // and a changed output starts afresh with a new store. Elsewhere the View button stands alone,
  // and without one the row of actions is left out.
  return (
    <section className="result-card workflow-output" aria-label={`${kind}: ${output.title}`}>
      <Workflow aria-hidden="true" />
      <div className="result-card-text">
        <small className="workflow-output-kind">
          {isDraft && (output.action === 'created' ? 'Created ' : 'Edited ')}
          {kind}
        </small>
        <b className="result-card-title" title={output.title}>
          {output.title}
        </b>
        <span className={isFailure ? 'workflow-output-problem' : undefined}>{label}</span>
      </div>
      {!isDraft && onOpenWorkflow && connection ? (
        <SavableActions key={JSON.stringify(output)} output={output} connection={connection}>
          {viewButton}
        </SavableActions>
      ) : (
        viewButton && <div className="workflow-output-actions">{viewButton}</div>
      )}
    </section>
  )
}

interface SavableActionsProps {
  output: AvailableWorkflow
  connection: Connection
  children: ReactNode
}

function SavableActions({ output, connection, children }: SavableActionsProps) {
  // The initializer keeps one store for the life of the component; building it during each render
  // would lose the loaded workflow and the notice.
  const [draft] = useState(() =>
    createWorkflowSave(createWorkflowWorkspaceApi(connection.transport, 2), output),
  )
  const { workflow, isSaving, notice } = useStore(draft.store)
  // Having changes decides whether Save is shown at all, and this decides whether it can be
  // pressed. A draft changed since the turn thus shows a disabled button with a reason.
  const canSave = savableSource(output, workflow) !== undefined

  useEffect(() => {
    const unmount = new AbortController()
    // The read stops at whichever comes first, the unmounting of the card or the end of the
    // session.
    void draft.load(AbortSignal.any([unmount.signal, connection.session.signal]))
    return () => unmount.abort()
  }, [draft, connection])

  // The status paragraph is rendered even while the notice is empty, because screen readers
  // announce changes to a live region more reliably when it is already in the page. It also
  // outlasts the Save button, which goes once the saved workflow has no draft changes.
  return (
    <>
      <div className="workflow-output-actions">
        {children}
        {workflow?.has_draft_changes && (
          <Button
            variant="affirmative"
            title="Save this draft as a Version"
            disabled={!canSave && 'View the Workflow to review the current draft before saving.'}
            loading={isSaving}
            onClick={draft.save}
          >
            Save
          </Button>
        )}
      </div>
      <p role="status" className="workflow-output-notice">
        {notice}
      </p>
    </>
  )
}
