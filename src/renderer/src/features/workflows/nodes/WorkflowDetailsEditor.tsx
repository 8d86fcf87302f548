import { type RefObject, useLayoutEffect, useRef } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { useConnection } from '@renderer/services/session/connection'
import type { WorkflowDetailsEditorProps } from '../editorTypes'
import { useLostFocus } from '../useLostFocus'
import { WebhookSettings } from '../webhooks/WebhookSettings'
import { StepForm } from './StepForm'
import { useStepChoices } from './useStepChoices'
import './WorkflowDetailsEditor.css'

/** Edits a workflow by hand, step by step. */
export function WorkflowDetailsEditor(props: WorkflowDetailsEditorProps) {
  const { graph, protocol, selectedNodeId } = props
  const choices = useStepChoices(protocol)
  const connection = useConnection()
  const isWebhook = graph.trigger.type === 'webhook' && selectedNodeId === graph.trigger.id
  const form = useRef<HTMLDivElement>(null)
  // A deleted step takes its button along, and a new question the one that made it.
  useLostFocus(form, `${selectedNodeId} ${graph.nodes.length}`)
  useFocusAfterLock(form, props.readOnly)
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

/** Nobody can edit while the Builder does. After that, people go on in the field where they were. */
function useFocusAfterLock(form: RefObject<HTMLElement | null>, isLocked: boolean) {
  const left = useRef<Element>(null)
  useLayoutEffect(() => {
    const { activeElement } = document
    if (!isLocked) recoverFocus(left.current)
    left.current = isLocked && form.current?.contains(activeElement) ? activeElement : null
  }, [form, isLocked])
}
