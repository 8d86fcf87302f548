import './ApprovalProposalCard.css'
import { AUTO_REVIEW_RULE_TOOL } from './autoReviewRule'
import { AutoReviewRuleCard } from './AutoReviewRuleCard'
import type { ChangeProposal, OnProposalDecision } from './changeProposal'
import { GeneralApprovalCard } from './general/GeneralApprovalCard'
import { isChildKnowledgeProposal } from './knowledge/childKnowledgeReview'
import { KnowledgeApprovalCard } from './knowledge/KnowledgeApprovalCard'
import { isMainKnowledgeProposal } from './knowledge/mainKnowledgeReview'

export interface ApprovalProposalCardProps {
  proposal: ChangeProposal
  /** There may be more to it than what is known so far. */
  isPartial?: boolean
  onDecision: OnProposalDecision
}

/** What an agent wants to do, on the card that can show all of it. Key it by the id of the proposal. */
export function ApprovalProposalCard(props: ApprovalProposalCardProps) {
  const { proposal } = props
  if (proposal.tool_name === AUTO_REVIEW_RULE_TOOL) return <AutoReviewRuleCard {...props} />
  if (isMainKnowledgeProposal(proposal)) return <KnowledgeApprovalCard owner="main" {...props} />
  if (isChildKnowledgeProposal(proposal)) return <KnowledgeApprovalCard owner="child" {...props} />
  return <GeneralApprovalCard {...props} />
}
