import { type RefObject, useRef } from 'react'
import { BackgroundApprovalCard } from '@renderer/features/approvals'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import type { AgentRunsState, AgentRuns } from './agentRunsState'

interface RunApprovalProps extends Pick<AgentRunsState, 'approval'> {
  runs: AgentRuns
  conversationId: string
  /** Gets the focus that a decided card takes with it. */
  resumeAt: RefObject<HTMLElement | null>
}

/** What the run waits for. A decision that the deployment did not take leaves the card as it is. */
export function RunApproval({ approval, runs, conversationId, resumeAt }: RunApprovalProps) {
  const section = useRef<HTMLElement>(null)
  if (!approval) return null
  return (
    <section ref={section} aria-label="Pending approval">
      <BackgroundApprovalCard
        key={approval.id}
        approval={approval}
        conversationId={conversationId}
        onDecision={async (...decision) => {
          if (!(await runs.decide(...decision)))
            throw new Error('Approval decision was not accepted.')
          recoverFocus(resumeAt.current, section.current)
        }}
      />
    </section>
  )
}
