import { lazyPage } from '@renderer/services/workspace/lazyPage'

export { QuietSearch } from './flowLog/QuietSearch'
export { onceEach, readPages } from './flowLog/readPages'
export { useListQuery } from './flowLog/useListQuery'
export { WorkflowFlowLog } from './flowLog/WorkflowFlowLog'
export { WorkflowTable } from './flowLog/WorkflowTable'
export { WaitingWorkflow } from './panels/WaitingWorkflow'
export { WorkflowPanels } from './panels/WorkflowPanels'

export { WorkflowReviewPanel } from './review/WorkflowReviewPanel'
export { CommandOutcome } from './run/CommandOutcome'
/** With its graph it is large. */
export const RunPage = lazyPage(async () => (await import('./run/RunPage')).RunPage)
export type { RunCommandWords } from './run/createRunCommands'
export { useRunCommands } from './run/useRunCommands'
export { runStartsOf } from './runStarts'
export { RunStatus } from './RunStatus'
export { WORKFLOW_STATUS } from './runWording'
export { WorkflowBack } from './WorkflowBack'
export { WorkflowFeedback } from './WorkflowFeedback'
export { runPath, workflowBackTarget, workflowPath } from './workflowPaths'
export { WorkflowResultMessage } from './WorkflowResultMessage'
