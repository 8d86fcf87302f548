/*
 * Checks the rule for which drafts may be saved and the behaviour of the save store against a
 * small in-memory api. The fixtures agree with each other, so the unchanged workflow is savable
 * and each variation spoils it in one respect. The later tests change the stored workflow between
 * calls, to show that a save works on a fresh reading and not on the loaded copy.
 */
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import type { Workflow, WorkflowSource } from '@renderer/services/loomwell/workflows/workflow'
import type { SaveRequest } from '@renderer/services/loomwell/workflows/workspaceApi'
import { expect, it } from 'vitest'
import { type AvailableWorkflow, createWorkflowSave, savableSource } from './createWorkflowSave'

const output: AvailableWorkflow = {
  availability: 'available',
  workflow_id: 'w',
  title: 'Weekly report',
  action: 'edited',
  issue_count: 0,
  validation_state: 'validated',
  binding_id: 'b',
  document_id: 'd',
  source_path: 'a.wf.yaml',
  observed_revision: '7',
}
/**
 * All three revisions are "7", the same as in the output. A case that moves one of them makes the
 * draft either differ from the turn's or not be ready.
 */
const source: WorkflowSource = {
  state: 'bound',
  validation_state: 'validated',
  binding_id: 'b',
  document_id: 'd',
  observed_revision: '7',
  observed_hash: 'h',
  projected_revision: '7',
  validated_revision: '7',
}
const workflow: Workflow = {
  id: 'w',
  title: 'Weekly report',
  status: 'draft',
  draft_version: 3,
  has_draft_changes: true,
  validation: { valid: true },
  source,
}

it.each<[what: string, change: Partial<Workflow>, canSave: boolean]>([
  ['the draft that the turn left', {}, true],
  ['a draft without changes', { has_draft_changes: false }, false],
  ['a draft that an agent edits', { draft_writer: 'builder' }, false],
  ['an archived workflow', { status: 'archived' }, false],
  ['an invalid draft', { validation: { valid: false } }, false],
  ['a draft that somebody changed', { source: { ...source, observed_revision: '8' } }, false],
  ['a draft that is not written out', { source: { ...source, projected_revision: '6' } }, false],
  ['a workflow without a source', { source: null }, false],
])('judges %s', (_, change, canSave) => {
  expect(savableSource(output, { ...workflow, ...change }) !== undefined).toBe(canSave)
})

it('sends one request for one intent, however often it is tried', async () => {
  const requests: SaveRequest[] = []
  let stored = workflow
  let isAway = true
  const card = createWorkflowSave(
    {
      workflow: () => Promise.resolve(stored),
      save(_, request) {
        requests.push(request)
        if (isAway) return Promise.reject(new LoomwellHttpError('gone'))
        stored = { ...stored, has_draft_changes: false }
        return Promise.resolve(stored)
      },
    },
    output,
  )
  const notice = () => card.store.getState().notice
  await card.load(new AbortController().signal)
  // The second call finds the first still saving and returns at once, so the pair adds a single
  // request.
  await Promise.all([card.save(), card.save()])
  expect(notice()).toBe('Could not save. View the Workflow to review it, or try again.')
  // A new draft version is a new intent and gets a new key. The retry after it still concerns
  // version 4 and reuses that key, which gives three requests, with versions 3, 4 and 4, but two
  // distinct keys.
  stored = { ...workflow, draft_version: 4 }
  await card.save()
  isAway = false
  await card.save()
  expect(notice()).toBe('Workflow saved.')
  expect(requests.map((request) => request.expected_draft_version)).toEqual([3, 4, 4])
  expect(new Set(requests.map((request) => request.idempotency_key)).size).toBe(2)
  expect(requests[2]).toMatchObject({ expected_source_revision: '7', expected_source_hash: 'h' })
})

it('saves nothing that changed while the card stood there', async () => {
  let stored = workflow
  const api = {
    workflow: () => Promise.resolve(stored),
    // Were a request sent after all, this rejection would lead to the "Could not save" notice, so
    // the notice expected below also proves that none was.
    save: () => Promise.reject(new Error('sent')),
  }
  const card = createWorkflowSave(api, output)
  await card.load(new AbortController().signal)
  // The card still holds the savable copy, so save passes its first check and is stopped only by
  // the second reading.
  stored = { ...workflow, draft_writer: 'builder' }
  await card.save()
  expect(card.store.getState()).toMatchObject({
    workflow: stored,
    notice: 'The draft changed or needs attention. View the Workflow before saving.',
  })
})
