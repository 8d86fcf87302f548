/*
 * Holds the state behind saving a turn's draft as a version: the workflow as last read, whether a
 * save is running, and a notice for the user. The load call must have put a workflow in the store
 * before save does anything. A save then reads the workflow again, judges it by savableSource, and
 * sends the versions it has just seen. Failures end as a notice or in silence, not as a rejected
 * promise.
 */
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { type Workflow, workflowSourceReady } from '@renderer/services/loomwell/workflows/workflow'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { WorkflowOutput } from '../../turnWork/records'

export type AvailableWorkflow = Extract<WorkflowOutput, { availability: 'available' }>

interface WorkflowSaveState {
  /** As it is now, which may be long after the turn. */
  workflow?: Workflow
  isSaving: boolean
  notice: string
}

/** Saves the draft that a turn left behind, unless somebody has changed it since. */
export interface WorkflowSave {
  readonly store: ReadableStore<WorkflowSaveState>
  load(signal: AbortSignal): Promise<void>
  save(): Promise<void>
}

/** The source when the draft is still the one that the turn left, and can become a version. */
export function savableSource(output: AvailableWorkflow, workflow: Workflow | undefined) {
  const source = workflow?.source
  if (!source || !workflow.has_draft_changes || !workflow.validation.valid) return undefined
  const isFree = workflow.status !== 'archived' && workflow.draft_writer !== 'builder'
  // Binding, document and revision must all match what the turn recorded. If the turn saw revision
  // "7" and the source is now at "8", somebody has written since and the draft is not offered.
  const isSame =
    source.binding_id === output.binding_id &&
    source.document_id === output.document_id &&
    source.observed_revision === output.observed_revision
  return isFree && isSame && workflowSourceReady(source) ? source : undefined
}

export function createWorkflowSave(
  api: Pick<WorkflowWorkspaceApi, 'workflow' | 'save'>,
  output: AvailableWorkflow,
): WorkflowSave {
  const store = createStore<WorkflowSaveState>(() => ({ isSaving: false, notice: '' }))
  const id = output.workflow_id
  const keys = createIntentKeys()

  async function saveNewest(): Promise<string> {
    const workflow = await api.workflow(id)
    // The fresh reading is stored before it is judged, so the card also reflects a draft that
    // turns out not to be savable.
    store.setState({ workflow })
    const source = savableSource(output, workflow)
    if (!source) return 'The draft changed or needs attention. View the Workflow before saving.'
    const { draft_version } = workflow
    // The intent is named after the draft version, so trying the same version again reuses its
    // idempotency key, while a newer draft gets another.
    const saved = await keys.send(`save draft ${draft_version}`, (idempotency_key) =>
      api.save(id, {
        expected_draft_version: draft_version,
        idempotency_key,
        expected_source_revision: source.observed_revision ?? undefined,
        expected_source_hash: source.observed_hash ?? undefined,
      }),
    )
    store.setState({ workflow: saved })
    return 'Workflow saved.'
  }

  return {
    store,
    async load(signal) {
      try {
        store.setState({
          workflow: await readUntilAnswered(() => api.workflow(id, signal), signal),
        })
      } catch {
        // A workflow that cannot be read offers nothing to save.
      }
    },
    async save() {
      const { isSaving, workflow } = store.getState()
      // With no workflow loaded yet, savableSource gives undefined and nothing happens.
      if (isSaving || !savableSource(output, workflow)) return
      // Set before the first await, so a second press in the meantime meets the check above and
      // sends nothing.
      store.setState({ isSaving: true, notice: '' })
      // This catches a failed reading as well as a failed save, and the line after it then clears
      // isSaving in either case, which keeps a retry possible.
      const notice = await saveNewest().catch(
        () => 'Could not save. View the Workflow to review it, or try again.',
      )
      store.setState({ isSaving: false, notice })
    },
  }
}
