/*
 * Puts the form for the selected step together with what surrounds it: notes on loading and failed
 * choices, the webhook settings and a reminder of unsaved edits. The choices are loaded here and
 * handed down, so the form can be used while they are still on their way.
 */
import { Button } from '@renderer/kit/controls/Button'
import { useKeptFocus } from '@renderer/kit/controls/useKeptFocus'
import { useConnection } from '@renderer/services/session/connection'
import type { WorkflowDetailsEditorProps } from '../editorTypes'
import { WebhookSettings } from '../webhooks/WebhookSettings'
import { StepForm } from './StepForm'
import { useStepChoices } from './useStepChoices'
import './WorkflowDetailsEditor.css'

/** Edits a workflow by hand, step by step. */
export function WorkflowDetailsEditor(props: WorkflowDetailsEditorProps) {
  const { graph, protocol, selectedNodeId } = props
  const choices = useStepChoices()
  const connection = useConnection()
  // Both halves count: a workflow with a webhook shows those settings only while its trigger is
  // selected.
  const isWebhook = graph.trigger.type === 'webhook' && selectedNodeId === graph.trigger.id
  // The webhook settings also need protocol 3 and a connection. They get the saved version only
  // while the source is saved, and null otherwise.
  return (
    <div ref={useKeptFocus()} className="workflow-form" tabIndex={-1}>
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
      {protocol === 3 && isWebhook && connection && (
        <WebhookSettings
          connection={connection}
          workflowId={props.workflowId}
          versionId={props.sourceSaved ? props.savedVersionId : null}
          onStale={props.onStale}
        />
      )}
      {props.dirty && (
        <p className="workflow-form-note" role="status">
          Save changes publishes all node edits. To discard them, open the Workflow actions menu.
        </p>
      )}
    </div>
  )
}
