/*
 * Checks that a raw workflow output is read whole or refused, that a later report replaces an
 * earlier one, and that the list is limited.
 */
import { expect, test } from 'vitest'
import { normalizeWorkflowOutput, normalizeWorkflowOutputs } from './workflowOutputs'

/**
 * Has the form of a UUID with the number in its last group, so different numbers give different
 * ids.
 */
const id = (digit: number) => `${'0'.repeat(8)}-0000-0000-0000-${String(digit).padStart(12, '0')}`
const draft = {
  availability: 'draft',
  workflow_id: 'ABCDEF01-0000-0000-0000-000000000000',
  title: ' Approval ',
  action: 'created',
  validation_state: 'invalid',
  issue_count: 2,
}
const available = {
  ...draft,
  availability: 'available',
  validation_state: 'pending',
  binding_id: id(1),
  document_id: 'd1',
  source_path: 'team/approval.wf.yaml',
  observed_revision: 'r1',
}
const unavailable = { availability: 'unavailable', workflow_id: id(2), binding_id: id(1) }

test('an output is taken whole or not at all', () => {
  const workflow_id = draft.workflow_id.toLowerCase()
  expect(normalizeWorkflowOutput(draft)).toEqual({ ...draft, workflow_id, title: 'Approval' })
  expect(normalizeWorkflowOutput(available)).toEqual({
    ...available,
    workflow_id,
    title: 'Approval',
  })
  // A member that does not belong to an unavailable output is left out and does not refuse it.
  expect(normalizeWorkflowOutput({ ...unavailable, title: 'x' })).toEqual(unavailable)
  // Each entry breaks one rule; `pending`, for one, is valid for an available workflow but not for
  // a draft.
  for (const broken of [
    { ...draft, validation_state: 'pending' },
    { ...draft, issue_count: '2' },
    { ...draft, issue_count: -1 },
    { ...draft, action: 'Created' },
    { ...draft, title: ' ' },
    { ...draft, workflow_id: 'w1' },
    { ...available, observed_revision: '' },
    { ...available, availability: 'gone' },
    { ...unavailable, binding_id: null },
  ])
    expect(normalizeWorkflowOutput(broken)).toBeNull()
})

test('a workflow that was created and then edited was created', () => {
  const edited = { ...available, action: 'edited', title: 'Renamed' }
  const outputs = (...list: object[]) =>
    normalizeWorkflowOutputs(list).map((output) =>
      'title' in output ? `${output.action} ${output.title}` : output.availability,
    )
  // The draft and the available output have different keys and both stay. The edit replaces the
  // latter but keeps `created`.
  expect(outputs(draft, available, edited)).toEqual(['created Approval', 'created Renamed'])
  expect(outputs(available, unavailable)).toEqual(['unavailable'])
  // An unavailable output has no action to pass on, so the edit stays an edit.
  expect(outputs(unavailable, edited)).toEqual(['edited Renamed'])
})

test('no more than a hundred entries are read', () => {
  const outputs = Array.from({ length: 101 }, (_, index) => ({
    ...unavailable,
    binding_id: id(index),
  }))
  // All 101 bindings differ, so it is the limit that drops one, not merging.
  expect(normalizeWorkflowOutputs(outputs)).toHaveLength(100)
  expect(normalizeWorkflowOutputs({})).toEqual([])
})
