import type { ShownIssue } from '@renderer/features/workflowGraph'
import type { Pressable } from '@renderer/kit/controls/pressable'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'

/**
 * What the page of a workflow hands to its two panels. They write nothing of the workflow themselves: each
 * tells the page what somebody wants, and the page saves it. Both reach the deployment by `useConnection()`.
 */

interface WorkflowPanelProps {
  workflowId: string
  protocol: WorkflowProtocol
}

/** Asks whether to empty the Builder's conversation; the button stands in the head of the panel. */
export interface ClearAction extends Pressable {
  onClick(): void
}

/** Stays mounted while the other panel shows: what was typed and what runs go on. */
export interface WorkflowBuilderPanelProps extends WorkflowPanelProps {
  /** There are no steps yet: people are asked what it should do, and answer at once. */
  isNew?: boolean
  /** The workflow cannot be changed any more. */
  readOnly: boolean
  /** Something is being saved: people can write on, and send it after that. */
  isSaving: boolean
  /** There are edits that were not saved. The Builder does not see them, so nothing is sent to it. */
  editorDirty: boolean
  /** The Builder has begun to work, or has stopped. */
  onActiveChange(isActive: boolean): void
  /** The Builder may have changed the draft. */
  onDraftChanged(): void
  /** Null when the panel goes away. */
  onClearActionChange(action: ClearAction | null): void
}

/** The form of the trigger or of one step. */
export interface WorkflowDetailsEditorProps extends WorkflowPanelProps {
  /** Nobody may change the workflow now. */
  readOnly: boolean
  /** With all edits that were not saved yet. */
  graph: WorkflowGraph
  /** The trigger's, or that of a node. */
  selectedNodeId: string
  /** Those of the whole workflow. */
  issues: readonly ShownIssue[]
  /** An agent changes the workflow beside this form. */
  hasBuilder: boolean
  /** There are edits that were not saved. */
  dirty: boolean
  /** The person's own. */
  defaultTimezone: string
  /** The version that runs; null before the first one. */
  savedVersionId: string | null
  /** The saved version is what the editor shows. */
  sourceSaved: boolean
  /** Something here was refused, since the workflow has changed elsewhere. */
  onStale(): void
  /** Takes the whole graph after an edit. */
  onChange(graph: WorkflowGraph): void
}
