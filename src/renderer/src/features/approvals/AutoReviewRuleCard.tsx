/*
 * Shows the exact text of a proposed rule with one button to save it and one to decline.
 * exactRuleText gives null unless the preview is marked exact and holds a string, and that null
 * both replaces the text with an alert and disables the buttons. A press goes through useDecision,
 * whose phase and failure the card reads back for the waiting state and the second alert.
 */
import { Button } from '@renderer/kit/controls/Button'
import { ConsentButton } from '@renderer/kit/controls/ConsentButton'
import { ExactText } from '@renderer/kit/controls/ExactText'
import { exactRuleText } from './autoReviewRule'
import './AutoReviewRuleCard.css'
import type { ChangeProposal, OnProposalDecision } from './changeProposal'
import './decision/ApprovalActions.css'
import { ApprovalAlert } from './decision/ApprovalAlert'
import { refocusAfter, useDecision } from './decision/useDecision'

interface AutoReviewRuleCardProps {
  proposal: ChangeProposal
  onDecision: OnProposalDecision
}

/** A rule that an agent proposes for the reviewer who later decides in a person's place. */
export function AutoReviewRuleCard({ proposal, onDecision }: AutoReviewRuleCardProps) {
  const text = exactRuleText(proposal)
  // The callback resolves to an object without a binding, as there is no plan to prove here; the
  // tests see onDecision called with just the proposal and 'allow'.
  const decision = useDecision(proposal, onDecision, async () => ({}))
  // Shared by both buttons so that they wait together while a decision is being sent. With a text
  // present, `disabled` is false; otherwise it is the reason itself.
  const availability = {
    disabled: text === null && 'The exact rule text is unavailable.',
    waiting: decision.phase === 'sending',
  }
  return (
    <article
      className="approval-proposal-card"
      aria-label="Add Auto Review rule"
      data-proposal-id={proposal.id}
    >
      <h3>Add a personal Auto Review rule?</h3>
      {text === null ? (
        <ApprovalAlert>The exact rule text is unavailable.</ApprovalAlert>
      ) : (
        <p className="rule-text">
          <ExactText text={text} />
        </p>
      )}
      {decision.failed !== null && (
        <ApprovalAlert hasFailed>
          The rule could not be confirmed. Check whether this turn is still waiting.
        </ApprovalAlert>
      )}
      <div className="approval-proposal-actions">
        <span>This applies to future Auto Reviews. Nothing is saved unless you confirm.</span>
        <ConsentButton
          subject={text ?? ''}
          ref={refocusAfter(decision, 'allow')}
          variant="primary"
          {...availability}
          onClick={() => void decision.decide('allow')}
        >
          Save rule
        </ConsentButton>
        <Button
          ref={refocusAfter(decision, 'deny')}
          {...availability}
          onClick={() => void decision.decide('deny')}
        >
          Decline
        </Button>
      </div>
    </article>
  )
}
