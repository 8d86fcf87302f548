import { useEffect } from 'react'
import { useStore } from 'zustand'
import { ApprovalProposalCard, BackgroundApprovalCard } from '@renderer/features/approvals'
import { activeConversationId } from '../threads/selectors'
import { useChatApprovals, useChats } from '../useChats'
import { focusComposer } from '../page/focusComposer'
import './ApprovalDock.css'
import { decidesApprovals, decidesProposals } from './decisions'

/** Everything that agents of the chat on screen wait for. */
export function ApprovalDock() {
  const chat = useChats()
  const controller = useChatApprovals()
  const { proposals, approvals } = useStore(controller.store)
  const decideProposal = decidesProposals(controller)
  const decideApproval = decidesApprovals(controller)
  const conversationId = useStore(chat.store, activeConversationId)
  const count = proposals.length + approvals.length
  useEffect(() => returnFocus, [count])

  if (count === 0 || !conversationId) return null
  return (
    <section className="approval-dock" aria-label="Pending approvals">
      {proposals.map((proposal) => (
        <ApprovalProposalCard key={proposal.id} proposal={proposal} onDecision={decideProposal} />
      ))}
      {approvals.map((approval) => (
        <BackgroundApprovalCard
          key={approval.id}
          approval={approval}
          conversationId={conversationId}
          onDecision={decideApproval}
        />
      ))}
    </section>
  )
}

/** A decided card takes the focus with it; people go on in the field below. */
function returnFocus() {
  if (document.activeElement === document.body) focusComposer()
}
