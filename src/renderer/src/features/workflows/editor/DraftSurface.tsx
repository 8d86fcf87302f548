/*
 * Shows a draft as a canvas of its steps, or, when the view has no current graph, as a list of its
 * issues above the raw text. Nothing is stored here: the workflow, the derived view and the
 * selection come from the caller, and a chosen step goes back up through `onSelectNode`.
 */
import { counted } from '@shared/text/counted'
import { WorkflowCanvas } from '@renderer/features/workflowGraph'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import type { EditorView } from './editorView'

interface DraftSurfaceProps {
  workflow: Workflow
  view: EditorView
  visible: boolean
  selectedNodeId: string | null
  onSelectNode(nodeId: string): void
}

/** The steps of a draft, or its text while they cannot be read. */
export function DraftSurface(props: DraftSurfaceProps) {
  const { workflow, view, visible, selectedNodeId, onSelectNode } = props
  const { graph, isCurrent, isInFile, issues } = view
  const { source } = workflow
  const isChecked = source?.validation_state === 'validated'
  // Only a workflow in a file whose source is not validated gets a note. A source in state 'bound'
  // gets the first sentence, another state or an absent source the second. Otherwise the text is
  // empty and no paragraph is rendered.
  const note =
    isInFile && !isChecked
      ? source?.state === 'bound'
        ? 'Edits in Details save to this Workflow directly.'
        : 'The Workflow is still being registered. Edits open once it is ready.'
      : ''
  return (
    <div className="workflow-draft">
      {note && <p role="status">{note}</p>}
      {isCurrent && graph ? (
        <WorkflowCanvas
          graph={graph}
          visible={visible}
          selectedNodeId={selectedNodeId}
          onSelectNode={onSelectNode}
          nodesWithIssues={issues.flatMap(({ nodeId }) => nodeId ?? [])}
        />
      ) : (
        <UnreadableDraft workflow={workflow} />
      )}
    </div>
  )
}

function UnreadableDraft({ workflow }: { workflow: Workflow }) {
  // The list of issues may be absent; the count is then 0 and the list stays empty.
  const issues = workflow.validation.issues ?? []
  const count = counted(issues.length, 'issue')
  return (
    <section className="workflow-unreadable" aria-label="Invalid Workflow Draft">
      <p>
        This Draft has {count}, so its steps cannot be shown, saved or run. Ask the Agent to fix
        them; the Draft below is the exact saved text.
      </p>
      <ol aria-label="Draft issues">
        {issues.map(({ message }, place) => (
          <li key={place}>
            <pre>{message}</pre>
          </li>
        ))}
      </ol>
      <pre role="region" aria-label="Draft source" tabIndex={0}>
        {workflow.draft_yaml}
      </pre>
    </section>
  )
}
