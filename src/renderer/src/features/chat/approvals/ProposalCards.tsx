import { ApprovalProposalCard, type ChangeProposal } from '@renderer/features/approvals'
import { useChatApprovals } from '../useChats'
import { decidesProposals } from './decisions'

/** What agents want to do, each to be allowed or not. */
export function ProposalCards({ proposals }: { proposals: readonly ChangeProposal[] }) {
  const decide = decidesProposals(useChatApprovals())
  return proposals.map((proposal) => (
    <ApprovalProposalCard key={proposal.id} proposal={proposal} onDecision={decide} />
  ))
}
