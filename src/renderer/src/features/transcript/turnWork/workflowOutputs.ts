/*
 * Reads a turn's raw workflow outputs into a checked list with one entry for each key.
 * `normalizeWorkflowOutputs` drops what `normalizeWorkflowOutput` refuses and lets `latest` settle
 * entries that share a `workflowOutputKey`. The list must come in order of reporting, since the
 * later entry wins.
 */
import { oneOf, safeInteger } from '@shared/json/checks'
import { isUuid } from '@shared/ids/uuid'
import { isRecord } from '@shared/json/records'
import { stringField } from '../activities/values'
import type { WorkflowOutput } from './records'

const MAX_WORKFLOW_OUTPUTS = 100
const MAX_TEXT_LENGTH = 500
const MAX_PATH_LENGTH = 1000

const isAction = oneOf(['created', 'edited'])
const isDraftState = oneOf(['validated', 'invalid'])
const isValidationState = oneOf(['validated', 'invalid', 'pending', 'error', 'missing'])
const isCount = safeInteger()

/**
 * Lowercased so that two spellings of one id give the same key.
 */
const uuidOf = (value: unknown): string | undefined => {
  const id = stringField(value).toLowerCase()
  return isUuid(id) ? id : undefined
}

/**
 * Text over the limit is cut, not refused; empty text becomes undefined, which the callers' checks
 * refuse.
 */
const textWithin = (value: unknown, limit: number): string | undefined =>
  stringField(value).slice(0, limit) || undefined

export function normalizeWorkflowOutput(value: unknown): WorkflowOutput | null {
  if (!isRecord(value)) return null
  const workflow_id = uuidOf(value.workflow_id ?? value.workflowId)
  const binding_id = uuidOf(value.binding_id ?? value.bindingId)
  const { availability, action } = value
  if (!workflow_id) return null
  // Decided before title and action are checked, because an unavailable output needs just its two
  // ids.
  if (availability === 'unavailable')
    return binding_id ? { availability, workflow_id, binding_id } : null

  const title = textWithin(value.title, MAX_TEXT_LENGTH)
  const validation_state = value.validation_state ?? value.validationState
  const issue_count = value.issue_count ?? value.issueCount
  if (!title || !isAction(action) || !isValidationState(validation_state) || !isCount(issue_count))
    return null
  const draft = { workflow_id, title, action, issue_count }
  // A draft needs no binding and allows fewer validation states.
  if (availability === 'draft')
    return isDraftState(validation_state) ? { availability, ...draft, validation_state } : null

  const document_id = textWithin(value.document_id ?? value.documentId, MAX_TEXT_LENGTH)
  const source_path = textWithin(value.source_path ?? value.sourcePath, MAX_PATH_LENGTH)
  const observed_revision = textWithin(
    value.observed_revision ?? value.observedRevision,
    MAX_TEXT_LENGTH,
  )
  if (availability !== 'available') return null
  if (!binding_id || !document_id || !source_path || !observed_revision) return null
  return {
    availability,
    ...draft,
    validation_state,
    binding_id,
    document_id,
    source_path,
    observed_revision,
  }
}

/**
 * The prefix keeps workflow ids apart from binding ids, so a draft and an available output of one
 * workflow remain two entries.
 */
export const workflowOutputKey = (output: WorkflowOutput): string =>
  output.availability === 'draft' ? `draft:${output.workflow_id}` : output.binding_id

/** A workflow that the turn created stays "created" when the turn edits it afterwards. */
function latest(held: WorkflowOutput | undefined, output: WorkflowOutput): WorkflowOutput {
  if (!held || held.availability === 'unavailable' || output.availability === 'unavailable')
    return output
  return held.action === 'created' ? { ...output, action: 'created' } : output
}

export function normalizeWorkflowOutputs(value: unknown): readonly WorkflowOutput[] {
  const outputs = new Map<string, WorkflowOutput>()
  // The limit counts raw entries, including those that are refused afterwards.
  for (const entry of Array.isArray(value) ? value.slice(0, MAX_WORKFLOW_OUTPUTS) : []) {
    const output = normalizeWorkflowOutput(entry)
    if (!output) continue
    const key = workflowOutputKey(output)
    // Setting a key again keeps its first place, so an updated output does not move in the list.
    outputs.set(key, latest(outputs.get(key), output))
  }
  return [...outputs.values()]
}
