/*
 * Joins the requests for workflows, runs and inputs into one object over a shared transport; if
 * two groups had a method of the same name, the later one would win.
 */
import type { LoomwellTransport } from '../transport'
import { inputRequests } from './inputRequests'
import { runRequests } from './runRequests'
import { type WorkflowProtocol, workflowRequests } from './workflowRequests'

export type { SaveRequest, WorkflowProtocol } from './workflowRequests'

/**
 * Follows the factory, so a method added to a group appears here too.
 */
export type WorkflowWorkspaceApi = ReturnType<typeof createWorkflowWorkspaceApi>

/** Workflows and their runs, as the pages ask for them. */
export const createWorkflowWorkspaceApi = (
  transport: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  protocol: WorkflowProtocol,
) => ({
  protocol,
  ...workflowRequests(transport, protocol),
  ...runRequests(transport, protocol),
  ...inputRequests(transport),
})
