import type { ReactNode } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { ConsentButton } from '@renderer/kit/controls/ConsentButton'
import './ApprovalActions.css'
import { type CardDecision, refocusAfter } from './useDecision'

interface ApprovalActionsProps {
  /** Says what Yes and No do. */
  help: string
  decision: CardDecision
  /** Everything that would happen is on screen, and proved where it can be. */
  canAllow: boolean
  /** The proposal as a text. */
  subject: string
  children?: ReactNode
}

/** The last row of every card, so that Yes and No are always found in the same place. */
export function ApprovalActions({
  help,
  decision,
  canAllow,
  subject,
  children,
}: ApprovalActionsProps) {
  const isSending = decision.phase === 'sending'
  return (
    <div className="approval-proposal-actions">
      <span>{help}</span>
      {children}
      <ConsentButton
        subject={subject}
        // It takes no focus before it can be pressed again.
        ref={canAllow ? refocusAfter(decision, 'allow') : undefined}
        variant="affirmative"
        disabled={!canAllow && 'You can say Yes once all of it is shown and checked.'}
        waiting={isSending}
        onClick={() => void decision.decide('allow')}
      >
        Yes
      </ConsentButton>
      <Button
        ref={refocusAfter(decision, 'deny')}
        variant="dangerOutline"
        waiting={isSending}
        onClick={() => void decision.decide('deny')}
      >
        No
      </Button>
    </div>
  )
}
