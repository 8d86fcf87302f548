import { CircleAlert } from 'lucide-react'
import { updateWorkflowNode, WorkflowRoutingDetails } from '@renderer/features/workflowGraph'
import { TextField } from '@renderer/kit/controls/TextField'
import type { WorkflowDetailsEditorProps } from '../editorTypes'
import './WorkflowDetailsEditor.css'

/** The trigger or one step of a workflow, as a form. */
export function WorkflowDetailsEditor(props: WorkflowDetailsEditorProps) {
  const { graph, selectedNodeId, issues, readOnly, dirty, onChange } = props
  const { trigger, nodes } = graph
  const node = nodes.find(({ id }) => id === selectedNodeId)
  const step = node ?? (selectedNodeId === trigger.id ? trigger : null)

  function setLabel(text: string) {
    const label = text || undefined
    onChange(
      node
        ? updateWorkflowNode(graph, node.id, (each) => ({ ...each, label }))
        : { ...graph, trigger: { ...trigger, label } },
    )
  }

  return (
    <fieldset className="workflow-form" disabled={readOnly}>
      {issues.length > 0 && (
        <section className="form-issues" aria-label="Validation issues">
          <h4>Validation issues</h4>
          <ul>
            {issues.map(({ text }, place) => (
              <li key={place}>
                <CircleAlert />
                {text}
              </li>
            ))}
          </ul>
        </section>
      )}
      {step ? (
        <TextField
          label="Label"
          maxLength={255}
          placeholder="A name for this step"
          value={step.label ?? ''}
          onChange={({ target }) => setLabel(target.value)}
        />
      ) : (
        <p>Select the Workflow Trigger or a graph node to edit it.</p>
      )}
      {node && <WorkflowRoutingDetails node={node} />}
      {dirty && (
        <p className="workflow-form-note" role="status">
          Save changes publishes all node edits. To discard them, open the Workflow actions menu.
        </p>
      )}
    </fieldset>
  )
}
