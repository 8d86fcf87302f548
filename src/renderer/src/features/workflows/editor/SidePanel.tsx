import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { WorkflowDetailsEditor } from '../nodes/WorkflowDetailsEditor'
import type { EditorView } from './editorView'

interface SidePanelProps {
  isHidden: boolean
  workflow: Workflow
  view: EditorView
  protocol: WorkflowProtocol
  selectedNodeId: string | null
  readOnly: boolean
  isDirty: boolean
  onChange(graph: WorkflowGraph): void
  onBuilderActive(isActive: boolean): void
  onDraftChanged(): void
}

/** Beside the steps: the form of one of them, and the Builder. */
export function SidePanel(props: SidePanelProps) {
  const { isHidden, workflow, view, protocol, selectedNodeId, readOnly, isDirty, onChange } = props
  const { active_version_id: savedVersionId = null, has_draft_changes, id } = workflow
  const user = useCurrentUser()
  const { graph, issues } = view
  if (!graph) return null
  return (
    <aside className="workflow-side" hidden={isHidden} inert={isHidden} aria-label="Details">
      <header>
        <h2>Details</h2>
      </header>
      <WorkflowDetailsEditor
        workflowId={id}
        protocol={protocol}
        readOnly={readOnly || view.isFormLocked}
        graph={graph}
        selectedNodeId={selectedNodeId ?? graph.nodes[0]?.id ?? graph.trigger.id}
        issues={issues}
        dirty={isDirty}
        defaultTimezone={user?.timezone ?? user?.effective_timezone ?? 'UTC'}
        savedVersionId={savedVersionId}
        sourceSaved={!isDirty && !has_draft_changes && savedVersionId !== null}
        onChange={onChange}
      />
    </aside>
  )
}
