import { stableId } from '../ids.ts'
import type { WorkflowOutput } from './chats.ts'

/** The file that a workflow is written in, and how far the deployment has read it. */
interface WorkflowSource {
  state: 'bound'
  validation_state: 'validated'
  binding_id: string
  document_id: string
  source_path: string
  filename: string
  checked_at: string
  observed_revision: string
  observed_hash: string
  projected_revision: string
  validated_revision: string
}

export interface Workflow {
  id: string
  user_id: string
  title: string
  status: 'draft' | 'live' | 'paused' | 'completed' | 'archived'
  draft_version: number
  draft_writer: 'builder' | 'user'
  validation: { valid: boolean; issues: { code: string; path: string; message: string }[] }
  active_version_id: string | null
  active_version_number: number | null
  has_draft_changes: boolean
  updated_at: string
  source: WorkflowSource | null
}

/** How an answer names a workflow that its turn wrote. */
export function outputOf(
  { id, source, title, validation }: Workflow,
  action: 'created' | 'edited',
): WorkflowOutput {
  const state = {
    workflow_id: id,
    title,
    action,
    validation_state: validation.valid ? ('validated' as const) : ('invalid' as const),
    issue_count: validation.issues.length,
  }
  if (!source) return { availability: 'draft', ...state }
  const { binding_id, document_id, observed_revision, source_path } = source
  return {
    availability: 'available',
    ...state,
    binding_id,
    document_id,
    source_path,
    observed_revision,
  }
}

/** A binding whose file nobody may read any more. */
export const lostWorkflow: WorkflowOutput = {
  availability: 'unavailable',
  workflow_id: stableId('workflow lost'),
  binding_id: stableId('binding lost'),
}
