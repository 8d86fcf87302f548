/*
 * Shows the committed values of one agent in a dialog and, on request, swaps it for a second one
 * that asks before deletion. A local step decides which is up: it goes from details to confirming
 * to deleting, and back when the person cancels or the deletion fails. The changes themselves are
 * left to the callbacks of the caller, whose error text appears in either dialog.
 */
import { useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import type { AgentCatalogItem } from '@renderer/services/loomwell/agents/agentRecords'
import { capabilitiesDetail, policyDetail } from '@renderer/services/loomwell/agents/policyTexts'
import { openDraftOf } from '../catalogue/agentRecord'
import './AgentDetailsModal.css'

interface AgentDetailsModalProps {
  agent: AgentCatalogItem
  onClose(): void
  onEdit(): void
  /**
   * Offered in place of Edit, and only for an archived agent that has no open draft.
   */
  onRestore(): void
  /** Resolves with whether the agent is gone. */
  onDelete(): Promise<boolean>
  /** The agent is being restored or deleted. */
  isChanging: boolean
  /** Why the last change has failed. */
  error: string
}

/** What an agent is like as it is committed, and the question before it is deleted. */
export function AgentDetailsModal(props: AgentDetailsModalProps) {
  const { agent, onClose, onDelete, error } = props
  // While deleting, the question stays up with its buttons marked as busy.
  const [step, setStep] = useState<'details' | 'confirming' | 'deleting'>('details')
  const name = agent.name || 'Not set'

  async function remove() {
    setStep('deleting')
    // After a failure the question returns with the error above its buttons, ready for another
    // try. The step changes only once onDelete has resolved, so a failure has to arrive as false.
    // After a success AgentsPane has already cleared its selection.
    setStep((await onDelete()) ? 'details' : 'confirming')
  }

  // Both returns put an AppModal in the same place. Their different keys make React mount a new
  // dialog for the question instead of reusing the open one with its state.
  if (step === 'details')
    return (
      <AppModal
        key="details"
        ariaLabel={`${name} details`}
        title={name}
        description="Committed Agent details"
        closeLabel="Close Agent details"
        closeOnBackdrop
        className="agent-details"
        onClose={onClose}
      >
        <Details {...props} onRemove={() => setStep('confirming')} />
      </AppModal>
    )
  // While this holds, the dialog gets no onClose, so it cannot be dismissed that way before the
  // outcome is known.
  const isDeleting = step === 'deleting'
  // Closing the question leads back to the details, not out to the list.
  const goBack = () => setStep('details')
  return (
    <AppModal
      key="confirmation"
      ariaLabel={`Delete ${name}`}
      title={`Delete ${name}?`}
      wrapTitle
      description="This action is irreversible. It removes all Agent configuration. Completed Run history keeps the old Agent name and UUID. Active Runs must stop or finish first."
      closeOnBackdrop
      onClose={isDeleting ? undefined : goBack}
    >
      <p>
        The Agent will disappear from the catalog, editor, and launch surfaces. Completed Runs
        remain available with their historical identity, but not this Agent&apos;s configuration.
      </p>
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <div className="app-modal-actions">
        <Button autoFocus waiting={isDeleting} onClick={goBack}>
          Cancel
        </Button>
        <Button variant="danger" loading={isDeleting} onClick={() => void remove()}>
          Delete permanently
        </Button>
      </div>
    </AppModal>
  )
}

function Details({
  agent,
  onEdit,
  onRestore,
  onRemove,
  isChanging,
  error,
}: AgentDetailsModalProps & { onRemove(): void }) {
  const { archived, enabled, description, instructions, capabilities } = agent
  // The rows appear in the order of these keys. Archived takes precedence in the status: an agent
  // that is both archived and enabled reads 'Archived'.
  const facts = {
    Description: description || 'Not set',
    Instructions: instructions || 'Not set',
    Model: policyDetail(agent.model_policy),
    Reasoning: policyDetail(agent.thinking_policy),
    Capabilities: capabilitiesDetail(capabilities),
    Status: archived ? 'Archived' : enabled ? 'Enabled' : 'Disabled',
  }
  return (
    <>
      <dl>
        {Object.entries(facts).map(([term, value]) => (
          <div key={term}>
            <dt>{term}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <div className="app-modal-actions">
        <Button variant="dangerOutline" onClick={onRemove}>
          Delete Agent
        </Button>
        {/* An archived agent gets no new draft. */}
        {archived && !openDraftOf(agent) ? (
          <Button variant="primary" autoFocus loading={isChanging} onClick={onRestore}>
            Restore
          </Button>
        ) : (
          <Button variant="primary" autoFocus onClick={onEdit}>
            Edit
          </Button>
        )}
      </div>
    </>
  )
}
