export { WorkflowResultMessage } from './WorkflowResultMessage'
export { WorkflowReviewPanel } from './review/WorkflowReviewPanel'
export { workflowNodeWorkHistory } from './recordedWork'
