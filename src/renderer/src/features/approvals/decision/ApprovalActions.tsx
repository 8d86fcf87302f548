import type { ReactNode } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import './ApprovalActions.css'
import { type CardDecision, refocusAfter } from './useDecision'

interface ApprovalActionsProps {
  /** Says what Yes and No do. */
  help: string
  decision: CardDecision
  /** Everything that would happen is on screen, and proved where it can be. */
  canAllow: boolean
  children?: ReactNode
}

/** The last row of every card, so that Yes and No are always found in the same place. */
export function ApprovalActions({ help, decision, canAllow, children }: ApprovalActionsProps) {
  const isSending = decision.phase === 'sending'
  return (
    <div className="approval-proposal-actions">
      <span>{help}</span>
      {children}
      <Button
        // It takes no focus before it can be pressed again.
        ref={canAllow ? refocusAfter(decision, 'allow') : undefined}
        variant="affirmative"
        disabled={isSending || !canAllow}
        onClick={() => void decision.decide('allow')}
      >
        Yes
      </Button>
      <Button
        ref={refocusAfter(decision, 'deny')}
        variant="dangerOutline"
        disabled={isSending}
        onClick={() => void decision.decide('deny')}
      >
        No
      </Button>
    </div>
  )
}
