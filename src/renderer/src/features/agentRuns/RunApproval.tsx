import { BackgroundApprovalCard } from '@renderer/features/approvals'
import type { AgentRunsState, AgentRuns } from './agentRunsState'

interface RunApprovalProps extends Pick<AgentRunsState, 'approval'> {
  runs: AgentRuns
  conversationId: string
  onDecided?(): void
}

/** What the run waits for. A decision that the deployment did not take leaves the card as it is. */
export function RunApproval({ approval, runs, conversationId, onDecided }: RunApprovalProps) {
  if (!approval) return null
  return (
    <section aria-label="Pending approval">
      <BackgroundApprovalCard
        key={approval.id}
        approval={approval}
        conversationId={conversationId}
        onDecision={async (...decision) => {
          if (!(await runs.decide(...decision)))
            throw new Error('Approval decision was not accepted.')
          onDecided?.()
        }}
      />
    </section>
  )
}
