/*
 * Draws the proposals that `useWaitingProposals` sorts out as others, then the background
 * approvals from the chat's store. Decisions on either go back through the same controller, which
 * `ProposalCards` fetches for itself.
 */
import { useStore } from 'zustand'
import { BackgroundApprovalCard } from '@renderer/features/approvals'
import { useChatApprovals } from '../useChats'
import './ApprovalDock.css'
import { decidesApprovals } from './decisions'
import { ProposalCards } from './ProposalCards'
import { useWaitingProposals } from './useWaitingProposals'

/** What the agents of a chat wait for and no message tells of. */
export function ApprovalDock() {
  const controller = useChatApprovals()
  const { approvals, conversationId } = useStore(controller.store)
  const { others } = useWaitingProposals()
  const decide = decidesApprovals(controller)
  // Stands after the hooks, which must run on every render. Approval cards need a conversation's
  // id, so without one nothing is drawn.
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
