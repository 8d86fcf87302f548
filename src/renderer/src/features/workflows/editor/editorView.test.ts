/*
 * Pins down what the editor lets people do and what it tells them. The first two tests derive a
 * view from one valid draft with small changes laid over it, once as the deployment has it and
 * once with unsaved edits. The other two check the sentences shown for a failed save and for a
 * test input that cannot be sent.
 */
import { expect, it } from 'vitest'
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { Workflow, WorkflowSource } from '@renderer/services/loomwell/workflows/workflow'
import { editorView } from './editorView'
import { wordSaveFailure } from './saveFailure'
import { testInputError } from './TestRunDialog'

const sends = { capabilities: { send_email: true, email_provider: null } }
const graph: WorkflowGraph = {
  name: 'Report',
  trigger: { id: 'monday', type: 'schedule' },
  nodes: [
    { id: 'collect', type: 'agent', agent: {} },
    { id: 'write', type: 'agent', agent: {} },
  ],
}
const workflow: Workflow = {
  id: 'w',
  title: 'Report',
  status: 'live',
  draft_version: 3,
  has_draft_changes: true,
  draft_graph: graph,
  validation: { valid: true, issues: [] },
}
const ready: WorkflowSource = {
  state: 'bound',
  validation_state: 'validated',
  observed_revision: '7',
  observed_hash: 'h',
  projected_revision: '7',
  validated_revision: '7',
}
/**
 * Passing `edited` stands for unsaved edits, which `canSave` judges by a branch of its own.
 * Without it the draft has to be valid and changed, or its file unfinished.
 */
const viewOf = (change: Partial<Workflow>, edited?: WorkflowGraph, isBuilderActive = false) =>
  editorView({
    workflow: { ...workflow, ...change },
    local: edited ? { base: graph, graph: edited } : null,
    reported: null,
    isBuilderActive,
    protocol: 3,
  })

// `draft` is whether saving is allowed without local edits, `edits` whether it is with them. They
// part where the draft has no changes: there is nothing to publish until somebody edits. A file in
// state `prepared` locks the form but not saving, because saving finishes the file first.
it.each<
  [what: string, change: Partial<Workflow>, editable: boolean, draft: boolean, edits: boolean]
>([
  ['a draft that differs', {}, true, true, true],
  ['a draft without changes', { has_draft_changes: false }, true, false, true],
  ['one that the Builder edits', { draft_writer: 'builder' }, false, false, false],
  ['an archived one', { status: 'archived' }, false, false, false],
  [
    'one that cannot be read',
    { validation: { valid: false, graph_current: false, issues: [] } },
    false,
    false,
    false,
  ],
  ['one whose file is ready', { source: ready }, true, true, true],
  ['one whose file is being made', { source: { ...ready, state: 'prepared' } }, false, true, true],
  [
    'one whose file is being checked',
    { source: { ...ready, validation_state: 'pending' } },
    true,
    true,
    true,
  ],
])('lets people edit and save %s', (_, change, editable, draft, edits) => {
  expect([
    !viewOf(change).isFormLocked,
    viewOf(change).canSave,
    viewOf(change, { ...graph, name: 'Mine' }).canSave,
  ]).toEqual([editable, draft, edits])
})

it('names the step that an issue was reported for, also when another has its place by now', () => {
  // The path counts in the draft of the deployment, where index 1 is `write`. In the edited graph
  // `write` has moved to index 0, so reading the path there would find no step.
  const issue = (code: string) => ({ code, path: 'nodes[1].agent', message: 'No model' })
  const validation = { valid: false, issues: [issue('model'), issue('email_account_required')] }
  const [, write] = graph.nodes
  const edited = { ...graph, nodes: write ? [{ ...write, agent: sends }] : [] }
  // The reported email issue is dropped and worked out again from the edited graph, which is why
  // its code differs from the one reported. That new issue is what blocks saving; the missing
  // model alone would not, once there are local edits.
  expect(viewOf({ validation }, edited)).toMatchObject({
    canSave: false,
    issues: [
      { nodeId: 'write', text: 'Write: No model' },
      { nodeId: 'write', code: 'email_provider_required' },
    ],
  })
})

it('words what the deployment refuses', () => {
  const refusal = (issues: unknown) =>
    new LoomwellHttpError('validation_failed: x', 'validation_failed', 422, { issues })
  // Sent twice, the same issue counts as two: the message words the first and gives the total.
  const issue = { code: 'model', path: 'nodes[0]', message: 'No model' }
  expect([
    wordSaveFailure(refusal([issue, issue]), graph),
    wordSaveFailure(refusal([]), graph),
    wordSaveFailure(new Error('It was checked too late.'), graph),
  ]).toEqual([
    'Collect: No model There are 2 issues to fix. Open Issues to review before publishing.',
    'Fix the workflow issues before publishing or activating.',
    'Server Error: It was checked too late.',
  ])
})

it('takes any text of up to 32 KiB for a test', () => {
  // The limit is in bytes, and `é` takes two in UTF-8: 16,384 of them make exactly 32,768 bytes
  // and pass, one more makes 32,770 and fails. A count of characters would let both through.
  const texts = ['é'.repeat(16_384), `é${'é'.repeat(16_384)}`, '  ', 'a\0b']
  expect(texts.map(testInputError)).toEqual([
    '',
    'Use at most 32 KiB of text.',
    'Enter text to test this Webhook.',
    'Text cannot contain NUL characters.',
  ])
})
