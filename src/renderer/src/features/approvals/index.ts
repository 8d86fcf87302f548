export { ApprovalProposalCard } from './ApprovalProposalCard'
export { AUTO_REVIEW_RULE_TOOL, exactRuleText } from './autoReviewRule'
export {
  type AgentRunApproval,
  isAgentRunApproval,
  type OnApprovalDecision,
} from './background/agentRunApproval'
export { BackgroundApprovalCard } from './background/BackgroundApprovalCard'
export {
  type ChangeProposal,
  type Decision,
  isChangeProposal,
  type OnProposalDecision,
} from './changeProposal'
export type { KnowledgeApprovalBinding } from './exactReview/reviewDigest'
