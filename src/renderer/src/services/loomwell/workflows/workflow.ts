import { flag, having, nullable, text, wholeNumber, type Checked } from '@shared/json/checks'

const isWorkflowSource = having(
  {
    /** "bound" once the document is the workflow's source. */
    state: text,
    /** "validated" once the deployment has checked the document as it is now. */
    validation_state: text,
  },
  {
    binding_id: nullable(text),
    document_id: nullable(text),
    observed_revision: nullable(text),
    observed_hash: nullable(text),
    projected_revision: nullable(text),
    validated_revision: nullable(text),
  },
)

export const isWorkflow = having(
  {
    id: text,
    /** "archived" ones cannot be changed. */
    status: text,
    draft_version: wholeNumber(),
    /** The draft differs from the saved version. */
    has_draft_changes: flag,
    validation: having({ valid: flag }),
  },
  {
    /** "builder" while an agent edits the draft. */
    draft_writer: nullable(text),
    source: nullable(isWorkflowSource),
  },
)

/** The document from which a workflow is read. */
export type WorkflowSource = Checked<typeof isWorkflowSource>
export type Workflow = Checked<typeof isWorkflow>

/** Whether the deployment has read, written and checked the document at the same revision. */
export const workflowSourceReady = (source: WorkflowSource): boolean =>
  source.state === 'bound' &&
  source.validation_state === 'validated' &&
  Boolean(source.observed_revision && source.observed_hash) &&
  source.observed_revision === source.projected_revision &&
  source.observed_revision === source.validated_revision
