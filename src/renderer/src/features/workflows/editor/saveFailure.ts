/*
 * Turns whatever a failed save, activation or run has thrown into a text for people. The order of
 * the checks in wordSaveFailure decides which text wins: refused issues come first, then the
 * special cases, and formatLoomwellError words whatever is left. A failure of an unforeseen shape
 * therefore falls through to that general wording.
 */
import { isRecord } from '@shared/json/records'
import { shownIssues } from '@renderer/features/workflowGraph'
import {
  formatLoomwellError,
  isNotFound,
  LoomwellHttpError,
} from '@renderer/services/loomwell/transport'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { isUnknownHere } from '@renderer/services/loomwell/workflows/runRequests'
import { isWorkflowIssue, type WorkflowIssue } from '@renderer/services/loomwell/workflows/workflow'

/** Why something has to wait, in the words that people read. */
export class NotYetError extends Error {}

/** The issues for which a deployment refuses a draft; null when it has another reason. */
export function refusedIssues(failure: unknown): WorkflowIssue[] | null {
  const detail = failure instanceof LoomwellHttpError ? failure.detail : null
  // Null and an empty list differ: a refusal whose issues all fail isWorkflowIssue gives an empty
  // list, and so still gets the general text about issues.
  if (!isRecord(detail) || !Array.isArray(detail.issues)) return null
  return detail.issues.filter(isWorkflowIssue)
}

/** Why a workflow could not be saved, activated or run. */
export function wordSaveFailure(
  failure: unknown,
  graph: WorkflowGraph | null,
  hasBuilder = true,
): string {
  const issues = refusedIssues(failure)
  if (issues) {
    const [first] = graph ? shownIssues(graph, issues, hasBuilder) : []
    if (!first) return 'Fix the workflow issues before publishing or activating.'
    // Counts the refused issues, not the shown ones: with three refused, the first shown text is
    // followed by “There are 3 issues to fix.”
    const count = issues.length > 1 ? ` There are ${issues.length} issues to fix.` : ''
    return `${first.text}${count} Open Issues to review before publishing.`
  }
  if (failure instanceof NotYetError) return failure.message
  if (isNotFound(failure) && !isUnknownHere(failure))
    return 'This Workflow was deleted elsewhere. Copy what you still need before you leave.'
  if (failure instanceof LoomwellHttpError && failure.code === 'stale_revision')
    return 'The Workflow changed elsewhere. Review it, then try again.'
  if (
    failure instanceof Error &&
    failure.message.includes('requires an upgraded knowledge service')
  )
    return 'The Workflow file could not be saved. This Deployment needs a knowledge-service update. Your saved version is unchanged.'
  return formatLoomwellError(failure)
}
