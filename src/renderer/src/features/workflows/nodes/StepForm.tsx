/*
 * Shows the form for whatever is selected in a workflow graph, be it the trigger, an agent, a
 * review or an end. The selected id is looked up in the graph, and the kind of node found decides
 * which inner form appears. Edits travel up as whole nodes or triggers, are put into a new graph
 * here and leave through onChange. The form keeps no copy, so the parent has to pass the new graph
 * back for the next edit to build on it.
 */
import { CircleAlert, Trash2 } from 'lucide-react'
import {
  insertQuestionNode,
  removeWorkflowNode,
  type ShownIssue,
  updateWorkflowNode,
  WorkflowRoutingDetails,
} from '@renderer/features/workflowGraph'
import { Button } from '@renderer/kit/controls/Button'
import { TextField } from '@renderer/kit/controls/TextField'
import {
  isAgentNode,
  isEndNode,
  isReviewNode,
  type WorkflowGraph,
  type WorkflowNode,
  type WorkflowTrigger,
} from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowDetailsEditorProps } from '../editorTypes'
import { AgentForm } from './AgentForm'
import { ReviewForm } from './ReviewForm'
import { TriggerForm } from './trigger/TriggerForm'
import type { StepChoices } from './useStepChoices'

interface StepFormProps extends WorkflowDetailsEditorProps {
  choices: StepChoices
}

/** The trigger or one step of a workflow, as a form. Each edit makes a new graph. */
export function StepForm(props: StepFormProps) {
  // The issues are shown as they come, without being narrowed to the selected step. Only the mark
  // for missing Spaces compares the node id.
  const { graph, selectedNodeId, issues, readOnly, choices, onChange } = props
  const node = graph.nodes.find(({ id }) => id === selectedNodeId)
  // The node is found again by the id of its replacement, so an edit must leave the id unchanged.
  const changeNode = (next: WorkflowNode) =>
    onChange(updateWorkflowNode(graph, next.id, () => next))
  const changeTrigger = (trigger: WorkflowTrigger) => onChange({ ...graph, trigger })
  const isTrigger = selectedNodeId === graph.trigger.id
  // Reached when nothing is selected, or when the id no longer names anything, as after a node was
  // deleted. The issues stay in view.
  if (!node && !isTrigger) {
    return (
      <>
        <Issues issues={issues} />
        <p>Select the Workflow Trigger or a graph node to edit it.</p>
      </>
    )
  }
  // The key makes React build the fields anew for another selection, so that nothing held inside
  // them carries over from one step to the next. The disabled fieldset switches off the native
  // controls within it when the workflow is read only.
  return (
    <fieldset key={selectedNodeId} className="step-form" disabled={readOnly}>
      <StepHeading step={node ?? graph.trigger} isTrigger={isTrigger} />
      <Issues issues={issues} />
      <TextField
        label="Label"
        maxLength={255}
        placeholder="A name for this step"
        value={(node ?? graph.trigger).label ?? ''}
        onChange={({ target }) => {
          // An emptied field becomes undefined, so the step has no label instead of an empty one.
          const label = target.value || undefined
          // Without a node the selection must be the trigger, since everything else has returned
          // above.
          if (node) changeNode({ ...node, label })
          else changeTrigger({ ...graph.trigger, label })
        }}
      />
      {isTrigger && (
        <TriggerForm
          trigger={graph.trigger}
          timezone={props.defaultTimezone}
          hasWebhooks={props.protocol === 3}
          isSaved={props.sourceSaved}
          onChange={changeTrigger}
        />
      )}
      {isAgentNode(node) && (
        <AgentForm
          node={node}
          choices={choices}
          readOnly={readOnly}
          lacksSpaces={issues.some(
            ({ code, nodeId }) => nodeId === node.id && code === 'space_scope_required',
          )}
          onChange={changeNode}
        />
      )}
      {isReviewNode(node) && (
        <ReviewForm node={node} takesResponses={choices.takesResponses} onChange={changeNode} />
      )}
      {isEndNode(node) && (
        <>
          <TextField
            label="Outcome"
            placeholder="completed"
            value={node.outcome ?? ''}
            onChange={({ target }) => changeNode({ ...node, outcome: target.value })}
          />
          <p className="workflow-form-note">
            An End node stops this path. Workflows do not run until the execution service is
            enabled.
          </p>
        </>
      )}
      {node && !isEndNode(node) && (
        <WorkflowRoutingDetails node={node} hasBuilder={props.hasBuilder} />
      )}
      {node && (
        <div className="step-actions">
          {choices.takesResponses && canAskAfter(graph, node) && (
            <Button onClick={() => onChange(insertQuestionNode(graph, node.id))}>
              Ask question after this step
            </Button>
          )}
          <Button
            variant="dangerOutline"
            onClick={() => onChange(removeWorkflowNode(graph, node.id))}
          >
            <Trash2 />
            Delete node
          </Button>
        </div>
      )}
    </fieldset>
  )
}

/** A question needs one way on, and no other question there already. */
function canAskAfter({ nodes }: WorkflowGraph, node: WorkflowNode): boolean {
  // Only an agent step that goes on through next qualifies; one with routing has its ways on
  // elsewhere.
  if (!isAgentNode(node) || node.routing) return false
  // With agent a leading to agent b the question can go in between. If b is a human review, or
  // next names no node of the graph, it is not offered.
  const next = nodes.find(({ id }) => id === node.next)
  return next !== undefined && next.type !== 'human_review'
}

/**
 * A type without an entry here is headed "Step".
 */
const KIND_NAMES: Readonly<Record<string, string>> = {
  agent: 'Agent Node',
  human_review: 'Human Review',
  end: 'End Node',
}

interface StepHeadingProps {
  step: WorkflowNode | WorkflowTrigger
  isTrigger: boolean
}

function StepHeading({ step: { id, type }, isTrigger }: StepHeadingProps) {
  // Node types and trigger types have separate names, so the trigger is handled before KIND_NAMES
  // is consulted. Any trigger that is not a webhook is headed as a schedule.
  if (isTrigger) {
    return (
      <div className="step-heading">
        <h3>{type === 'webhook' ? 'Webhook Trigger' : 'Schedule Trigger'}</h3>
        <p>
          Stable ID: <code>{id}</code>
        </p>
      </div>
    )
  }
  return (
    <h3 className="step-heading">
      {KIND_NAMES[type] ?? 'Step'} · <code>{id}</code>
    </h3>
  )
}

function Issues({ issues }: { issues: readonly ShownIssue[] }) {
  // Without this an empty section with a heading would remain above the form.
  if (issues.length === 0) return null
  return (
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
  )
}
