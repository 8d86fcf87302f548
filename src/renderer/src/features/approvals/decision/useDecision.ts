import { useRef, useState } from 'react'
import { latest } from '@shared/async/latest'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import type { ChangeProposal, Decision, OnProposalDecision } from '../changeProposal'
import type { KnowledgeApprovalBinding } from '../exactReview/reviewDigest'

/** What a Yes is sent with; null when what was shown may not be allowed any more. */
export type Permit = { binding?: KnowledgeApprovalBinding } | null

export interface CardDecision {
  phase: 'open' | 'sending' | 'sent'
  /** The proposal whose last decision failed, as it was then. */
  failed: ChangeProposal | null
  /** What was pressed last. */
  pressed: Decision | null
  decide(decision: Decision): Promise<void>
}

/**
 * Sends what a person has pressed, once. Yes waits for its last check and gives way to a later press; a
 * decision that the deployment has not confirmed leaves the proposal open.
 */
export function useDecision(
  proposal: ChangeProposal,
  onDecision: OnProposalDecision,
  permit: () => Promise<Permit>,
): CardDecision {
  const [press] = useState(latest)
  const isSending = useRef(false)
  const [phase, setPhase] = useState<CardDecision['phase']>('open')
  const [failed, setFailed] = useState<ChangeProposal | null>(null)
  const [pressed, setPressed] = useState<Decision | null>(null)

  async function decide(decision: Decision) {
    if (isSending.current) return
    const signal = press()
    const permitted = decision === 'allow' ? await permit() : {}
    if (!permitted || signal.aborted) return
    isSending.current = true
    setPhase('sending')
    setPressed(decision)
    setFailed(null)
    try {
      await (permitted.binding
        ? onDecision(proposal, decision, permitted.binding)
        : onDecision(proposal, decision))
      setPhase('sent')
    } catch {
      // The card says so itself: whoever pressed is looking at it.
      setFailed(proposal)
      setPhase('open')
    } finally {
      isSending.current = false
    }
  }
  return { phase, failed, pressed, decide }
}

/** The ref of a button: after a failure, the keyboard goes on where it was, unless the person has moved on. */
export const refocusAfter = ({ failed, pressed }: CardDecision, button: Decision) =>
  failed !== null && pressed === button ? recoverFocus : undefined
