import {
  type Checked,
  flag,
  having,
  listOf,
  nullable,
  number,
  text,
  wholeNumber,
} from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { admit, withReadableRows } from '../invalidAnswer'
import { isWorkflowGraph } from './graph'

const maybeText = nullable(text)

const isWorkflowSource = having(
  {
    /**
     * "bound" once the document is the workflow's source, "prepared" and "source_created" while it is being
     * registered, "rejected" when it could not be.
     */
    state: text,
    /** "validated" once the deployment has checked the document as it is now, "missing" when it is gone. */
    validation_state: text,
  },
  {
    binding_id: maybeText,
    document_id: maybeText,
    source_path: maybeText,
    filename: maybeText,
    checked_at: maybeText,
    /** The document as the deployment has last read it. */
    observed_revision: maybeText,
    observed_hash: maybeText,
    projected_revision: maybeText,
    validated_revision: maybeText,
  },
)

export const isWorkflowIssue = having({ code: text, path: text, message: text })
/** What is wrong with a draft. The path leads to the trigger, to "nodes[2]", or to neither. */
export type WorkflowIssue = Checked<typeof isWorkflowIssue>

const isWorkflow = having(
  {
    id: text,
    title: text,
    /** "draft", "live", "paused", "completed" or "archived"; archived ones cannot be changed. */
    status: text,
    draft_version: wholeNumber(),
    /** The draft differs from the saved version. */
    has_draft_changes: flag,
    validation: having(
      { valid: flag },
      {
        issues: nullable(listOf(isWorkflowIssue)),
        /** False while the draft cannot be read: `draft_yaml` is all there is of it then. */
        graph_current: nullable(flag),
      },
    ),
  },
  {
    draft_graph: nullable(isWorkflowGraph),
    /** The draft as the deployment has it, whoever wrote it. */
    draft_yaml: maybeText,
    /** "builder" while an agent edits the draft. */
    draft_writer: maybeText,
    /** The version that runs. */
    active_version_id: maybeText,
    active_version_number: nullable(number),
    /** What starts that version. */
    saved_trigger_kind: maybeText,
    updated_at: maybeText,
    /** Absent where workflows are not kept in files. */
    source: nullable(isWorkflowSource),
  },
)

/** The document from which a workflow is read. */
export type WorkflowSource = Checked<typeof isWorkflowSource>
export type Workflow = Checked<typeof isWorkflow>

/** A draft that cannot be read, or an odd remark about it, does not hide the workflow. */
function withReadableDraft(value: unknown): unknown {
  if (!isRecord(value)) return value
  const { draft_graph, validation } = value
  return {
    // Older deployments do not say it.
    has_draft_changes: false,
    ...value,
    ...(draft_graph !== undefined && {
      draft_graph: isWorkflowGraph(draft_graph) ? draft_graph : null,
    }),
    validation: withReadableRows(validation, { issues: isWorkflowIssue }),
  }
}

export const admitWorkflow = (value: unknown): Workflow =>
  admit(withReadableDraft(value), isWorkflow)

export const admitWorkflows = (values: unknown): Workflow[] =>
  admit(values, Array.isArray).map(withReadableDraft).filter(isWorkflow)

/** Whether the deployment has read, written and checked the document at the same revision. */
export const workflowSourceReady = (source: WorkflowSource): boolean =>
  source.state === 'bound' &&
  source.validation_state === 'validated' &&
  Boolean(source.observed_revision && source.observed_hash) &&
  source.observed_revision === source.projected_revision &&
  source.observed_revision === source.validated_revision
