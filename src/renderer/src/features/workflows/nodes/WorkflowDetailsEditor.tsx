import { useEffect, useRef } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import type { WorkflowDetailsEditorProps } from '../editorTypes'
import { StepForm } from './StepForm'
import { useStepChoices } from './useStepChoices'
import './WorkflowDetailsEditor.css'

/** Edits a workflow by hand, step by step. */
export function WorkflowDetailsEditor(props: WorkflowDetailsEditorProps) {
  const { graph, protocol, selectedNodeId } = props
  const choices = useStepChoices(protocol)
  const form = useRef<HTMLDivElement>(null)
  // A deleted step takes its button along, and a new question the one that made it.
  useEffect(() => recoverFocus(form.current), [selectedNodeId, graph.nodes.length])
  return (
    <div ref={form} className="workflow-form" tabIndex={-1}>
      {choices.isLoading && (
        <p className="workflow-form-note is-loading" role="status">
          Loading available capabilities…
        </p>
      )}
      {choices.error && (
        <p className="workflow-form-note" role="alert">
          {choices.error}{' '}
          <Button variant="link" onClick={choices.retry}>
            Retry
          </Button>
        </p>
      )}
      <StepForm {...props} choices={choices} />
      {props.dirty && (
        <p className="workflow-form-note" role="status">
          Save changes publishes all node edits. To discard them, open the Workflow actions menu.
        </p>
      )}
    </div>
  )
}
