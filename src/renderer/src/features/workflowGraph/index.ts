import { lazyPage } from '@renderer/services/workspace/lazyPage'

export { workflowGraphConnections } from './connections'
export {
  emptyCapabilities,
  insertQuestionNode,
  nextNodeId,
  removeWorkflowNode,
  updateWorkflowNode,
  withoutRoutes,
} from './edits'
export {
  askAnAgent,
  EMAIL_ISSUES,
  type ShownIssue,
  shownIssues,
  workflowEmailIssue,
} from './issues'
export {
  normalizeWorkflowText,
  workflowNodeTitle,
  workflowTriggerIntent,
  workflowTriggerTitle,
} from './titles'
export type { WorkflowNodeState } from './canvas/states'
export { WorkflowCanvas } from './canvas/WorkflowCanvas'
export { WorkflowIssues } from './WorkflowIssues'
export { WorkflowRoutes, WorkflowRoutingDetails } from './WorkflowRoutes'
export {
  createWorkflowFileTabs,
  type WorkflowFileTab,
  type WorkflowFileTabs,
  WorkflowFileTabsContext,
} from './file/fileTabs'
/** Its parser and its canvas load with the first file. */
export const WorkflowFilePreview = lazyPage(
  async () => (await import('./file/WorkflowFilePreview')).WorkflowFilePreview,
)
