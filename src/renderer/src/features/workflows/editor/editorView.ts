import {
  EMAIL_ISSUES,
  type ShownIssue,
  shownIssues,
  workflowEmailIssue,
} from '@renderer/features/workflowGraph'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import {
  type Workflow,
  type WorkflowIssue,
  workflowSourceReady,
} from '@renderer/services/loomwell/workflows/workflow'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { LocalDraft } from './localDraft'

/** What a refused request said of the draft that it was about. */
export interface ReportedIssues {
  graph: WorkflowGraph
  issues: WorkflowIssue[]
}

/** What the page of a workflow shows and allows. */
export interface EditorView {
  /** With all edits; null while the deployment has none that can be drawn. */
  graph: WorkflowGraph | null
  issues: ShownIssue[]
  /** Keeps edits from being saved. */
  emailIssue: ShownIssue | null
  /** The draft can be drawn. Otherwise only its text is right. */
  isCurrent: boolean
  hasBuilder: boolean
  /** This one is in a file, or about to be. */
  isInFile: boolean
  /** Its file is being made. */
  isRegistering: boolean
  /** The Builder edits the draft, here or elsewhere. */
  isBuilderAtWork: boolean
  /** Nobody can change anything: the Builder works, or the workflow is archived. */
  isLocked: boolean
  /** Steps and name cannot be changed. */
  isFormLocked: boolean
  isValid: boolean
  hasChanges: boolean
  canSave: boolean
  /** What starts the saved version; null when older deployments do not tell. */
  savedTrigger: string | null
}

/** Steps can only be drawn, edited and written while the deployment has read the draft as it is. */
export const isDraftCurrent = ({ validation }: Workflow): boolean =>
  validation.graph_current !== false

/** Where workflows are kept in files, agents change them by way of the chats. */
export const hasBuilder = ({ source }: Workflow): boolean => source === undefined

export const isRegistering = ({ source }: Workflow): boolean =>
  source?.state === 'prepared' || source?.state === 'source_created'

/** Nobody could say which state of the file a version would hold. */
export const needsRewrite = ({ source }: Workflow): boolean =>
  source?.state === 'bound' && !workflowSourceReady(source)

interface EditorSituation {
  workflow: Workflow
  local: LocalDraft | null
  reported: ReportedIssues | null
  isBuilderActive: boolean
  protocol: WorkflowProtocol
}

export function editorView(situation: EditorSituation): EditorView {
  const { workflow, local, isBuilderActive, protocol } = situation
  const { draft_graph, draft_writer, has_draft_changes, source, status, validation } = workflow
  const isCurrent = isDraftCurrent(workflow)
  const isInFile = source != null && source.state !== 'rejected'
  const isBuilderAtWork = isBuilderActive || draft_writer === 'builder'
  const isLocked = isBuilderAtWork || status === 'archived'
  const isFormLocked = isLocked || !isCurrent || (isInFile && source.state !== 'bound')
  const { issues, emailIssue } = issuesOf(situation)
  const isValid = validation.valid && issues.length === 0
  const registering = isRegistering(workflow)

  function canSave(): boolean {
    // Saving finishes the file first, and then there is a place for the edits.
    if (local) return isCurrent && !emailIssue && (registering ? !isLocked : !isFormLocked)
    if (needsRewrite(workflow)) return !isFormLocked && issues.length === 0 && has_draft_changes
    return !isLocked && (registering || (isValid && has_draft_changes))
  }
  const isTriggerKnown = protocol !== 3 || !has_draft_changes
  return {
    graph: local?.graph ?? draft_graph ?? null,
    issues,
    emailIssue,
    isCurrent,
    hasBuilder: hasBuilder(workflow),
    isInFile,
    isRegistering: registering,
    isBuilderAtWork,
    isLocked,
    isFormLocked,
    isValid,
    hasChanges: local !== null || has_draft_changes,
    canSave: canSave(),
    savedTrigger:
      workflow.saved_trigger_kind ?? (isTriggerKnown ? (draft_graph?.trigger.type ?? null) : null),
  }
}

/** Each issue is read against the draft that it was reported for: steps have moved since. */
function issuesOf({ workflow, local, reported }: EditorSituation) {
  const graph = reported?.graph ?? workflow.draft_graph
  const all = reported?.issues ?? workflow.validation.issues ?? []
  const known = shownIssues(graph, all, hasBuilder(workflow))
  if (!local) return { issues: known, emailIssue: null }
  const steps = new Set([local.graph.trigger, ...local.graph.nodes].map(({ id }) => id))
  const email = workflowEmailIssue(local.graph)
  const [emailIssue = null] = shownIssues(local.graph, email ? [email] : [])
  const open = known.filter(
    ({ code, nodeId }) => !EMAIL_ISSUES.has(code) && (nodeId === null || steps.has(nodeId)),
  )
  return { issues: emailIssue ? [...open, emailIssue] : open, emailIssue }
}
