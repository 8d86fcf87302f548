import { useStore } from 'zustand'
import { BackgroundApprovalCard } from '@renderer/features/approvals'
import { activeConversationId } from '../threads/selectors'
import { useChatApprovals, useChats } from '../useChats'
import './ApprovalDock.css'
import { decidesApprovals } from './decisions'
import { ProposalCards } from './ProposalCards'
import { useWaitingProposals } from './useWaitingProposals'

/** What agents of the chat on screen wait for and no message tells of. */
export function ApprovalDock() {
  const controller = useChatApprovals()
  const { approvals } = useStore(controller.store)
  const { others } = useWaitingProposals()
  const decide = decidesApprovals(controller)
  const conversationId = useStore(useChats().store, activeConversationId)
  if (others.length + approvals.length === 0 || !conversationId) return null
  return (
    <section className="approval-dock" aria-label="Pending approvals" aria-live="polite">
      <ProposalCards proposals={others} />
      {approvals.map((approval) => (
        <BackgroundApprovalCard
          key={approval.id}
          approval={approval}
          conversationId={conversationId}
          onDecision={decide}
        />
      ))}
    </section>
  )
}
