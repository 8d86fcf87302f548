import { useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { ExactText } from '@renderer/kit/controls/ExactText'
import { exactRuleText } from './autoReviewRule'
import type { ChangeProposal, Decision, OnProposalDecision } from './changeProposal'
import { ApprovalAlert } from './decision/ApprovalAlert'
import { useHasStood } from './decision/useHasStood'

interface AutoReviewRuleCardProps {
  proposal: ChangeProposal
  onDecision: OnProposalDecision
}

/** A rule that an agent proposes for the reviewer who later decides in a person's place. */
export function AutoReviewRuleCard({ proposal, onDecision }: AutoReviewRuleCardProps) {
  const isSending = useRef(false)
  const [isBusy, setIsBusy] = useState(false)
  const [hasFailed, setHasFailed] = useState(false)
  const text = exactRuleText(proposal)
  const hasStood = useHasStood(text ?? '')

  async function decide(decision: Decision) {
    if (isSending.current || text === null) return
    isSending.current = true
    setIsBusy(true)
    setHasFailed(false)
    try {
      await onDecision(proposal, decision)
    } catch {
      // Whatever it was, the person can only look at the turn and try again.
      setHasFailed(true)
    } finally {
      isSending.current = false
      setIsBusy(false)
    }
  }
  const isDisabled = isBusy || text === null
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
      {hasFailed && (
        <ApprovalAlert hasFailed>
          The rule could not be confirmed. Check whether this turn is still waiting.
        </ApprovalAlert>
      )}
      <div className="approval-proposal-actions">
        <span>This applies to future Auto Reviews. Nothing is saved unless you confirm.</span>
        <Button
          variant="primary"
          disabled={isDisabled || !hasStood}
          onClick={() => void decide('allow')}
        >
          Save rule
        </Button>
        <Button disabled={isDisabled} onClick={() => void decide('deny')}>
          Decline
        </Button>
      </div>
    </article>
  )
}
