import { BackgroundApprovalCard } from '@renderer/features/approvals'
import type { AgentRunsState, AgentRuns } from './agentRunsState'

interface RunApprovalProps extends Pick<AgentRunsState, 'approval'> {
  runs: AgentRuns
  conversationId: string
}

/** What the run waits for. A decision that the deployment did not take leaves the card as it is. */
export function RunApproval({ approval, runs, conversationId }: RunApprovalProps) {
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
        }}
      />
    </section>
  )
}
