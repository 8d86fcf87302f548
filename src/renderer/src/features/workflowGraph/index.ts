export {
  emptyCapabilities,
  insertQuestionNode,
  nextNodeId,
  removeWorkflowNode,
  updateWorkflowNode,
} from './edits'
export { EMAIL_ISSUES, type ShownIssue, shownIssues, workflowEmailIssue } from './issues'
export {
  normalizeWorkflowText,
  WEEKDAYS,
  workflowNodeIntent,
  workflowNodeTitle,
  workflowTriggerIntent,
  workflowTriggerTitle,
} from './titles'
