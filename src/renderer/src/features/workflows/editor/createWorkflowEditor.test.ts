/*
 * Tests the workflow editor against a simulated deployment, with answers that get lost or come
 * late and with other people writing at the same time. Each test opens an editor through open(),
 * changes the graph, and then compares the editor's state with what the deployment has stored.
 * Time comes from one test clock that the deployment and the connections share. The deployment's
 * data and the kept drafts last from test to test, so each test has to save or discard its edits
 * before it ends.
 */
import { isRecord } from '@shared/json/records'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it } from 'vitest'
import { updateWorkflowNode } from '@renderer/features/workflowGraph'
import { runStartsOf } from '@renderer/features/workflowRuns'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { openWorkflowEditor } from './createWorkflowEditor'

const clock = createTestClock()
const deployment = await startDeployment({ clock })
const { workflows, knowledge, people } = deployment.data
// Only faults and recorded traffic are reset. Versions and runs add up over the tests, which is
// why these compare with a count taken at their start.
beforeEach(() => {
  deployment.faults.clear()
  deployment.traffic.clear()
})

/**
 * Looks the workflow up afresh on each call and fails with its title, so a misspelt one does not
 * surface later as a puzzling undefined.
 */
const stored = (title: string) => {
  const workflow = workflows.of().find((each) => each.title === title)
  if (!workflow) throw new Error(`There is no workflow ${title}`)
  return workflow
}
const relabel = (graph: WorkflowGraph, id: string, label: string) =>
  updateWorkflowNode(graph, id, (node) => ({ ...node, label }))
const labelsOf = (title: string) =>
  Object.fromEntries(stored(title).draft_graph.nodes.map(({ id, label }) => [id, label]))

/** Opens a workflow as its owner, whose drafts lie in the same place each time. */
const platform = { clock, drafts: createPageDraftKeeper() }
/**
 * Tests that open a workflow twice through this connection share its kept drafts, which is how a
 * second visit finds the edits of the first.
 */
const connection = testConnection(signInTo(deployment).session, platform)
async function open(title: string, by = connection) {
  const api = createWorkflowWorkspaceApi(by.transport, 3)
  const editor = openWorkflowEditor(by, api, stored(title).id)
  const close = editor.start()
  // Merges the editor's own store with that of the local edits, so that one assertion can cover
  // both. It reads anew on each call, as a stored result would go stale.
  const state = () => ({ ...editor.store.getState(), ...editor.edits.store.getState() })
  // Edits made before the restore would mix with those of an earlier visit, so open() waits for
  // both the workflow and the restore.
  await expect.poll(() => state().workflow && state().isRestored).toBe(true)
  return {
    ...editor,
    state,
    close,
    edit(change: (graph: WorkflowGraph) => WorkflowGraph) {
      // Builds on the local edits if there are any, otherwise on the stored draft. Starting from
      // the draft each time would drop the edit before.
      const graph = state().local?.graph ?? state().workflow?.draft_graph
      if (graph) editor.edit(change(graph))
    },
    save: (signal = new AbortController().signal) => editor.save(signal),
  }
}

it('makes one version of an edit, however often its answer is lost', async () => {
  const title = 'Weekly launch report'
  const before = stored(title).versions.length
  const editor = await open(title)
  editor.edit((graph) => relabel(graph, 'write', 'Write one page'))
  // The first round loses the answer to the draft request, the second the answer to the save
  // request. Both saves fail for the editor although the deployment may have done the work, and
  // the third must still end at before + 1 versions.
  for (const path of [/\/draft$/, /\/save$/]) {
    deployment.faults.add({ path, cut: 'answer' })
    await expect(editor.save()).rejects.toThrow()
  }
  await editor.save()
  expect(stored(title).versions).toHaveLength(before + 1)
  expect(stored(title).versions.at(-1)?.graph).toMatchObject({
    nodes: expect.arrayContaining([expect.objectContaining({ label: 'Write one page' })]),
  })
  expect(editor.state()).toMatchObject({
    local: null,
    announcement: `Workflow saved as version ${before + 1}.`,
  })
  editor.close()
})

it('starts one run although its answer is lost with the program, and another once that one was seen', async () => {
  const title = 'File supplier invoices'
  const { versions, id } = stored(title)
  // A second connection on the same platform stands for the restarted program: it has the same
  // kept values but none of the first one's memory.
  const restarted = testConnection(signInTo(deployment).session, platform)
  const [first, second] = [await open(title), await open(title, restarted)]
  const run = (editor: typeof first) => editor.run(versions.at(-1)?.id ?? '').catch(() => null)
  const count = () =>
    deployment.data.workflowRuns.runs.filter(({ workflow_id }) => workflow_id === id).length
  // Reports a manual run as seen, accepted the given number of minutes ago by the test clock.
  const seeRun = (minutesOld: number) =>
    runStartsOf(restarted).see({
      workflow_id: id,
      source_kind: 'manual',
      accepted_at: new Date(clock.now() - minutesOld * 60_000).toISOString(),
    })
  const before = count()
  // Three lost answers cover two tries by the first editor and one by the second. All three must
  // count as the same start, so the deployment has just one run more.
  deployment.faults.add({ path: /\/run$/, cut: 'answer', times: 3 })
  expect([await run(first), await run(first), count()]).toEqual([null, null, before + 1])
  // A run from five minutes ago is older than the start in question and cannot be its result. The
  // next try therefore still repeats the same start.
  await seeRun(5)
  expect([await run(second), count()]).toEqual([null, before + 1])
  // A run accepted right now settles the open start. Running again is then a new wish and makes
  // the second run, before + 2.
  await seeRun(0)
  expect(await run(second)).not.toBeNull()
  expect(count()).toBe(before + 2)
  first.close()
  second.close()
})

it('joins an edit with what the Builder has done meanwhile', async () => {
  const title = 'Answer warranty requests'
  const editor = await open(title)
  editor.edit((graph) => relabel(graph, 'draft', 'Mine'))
  const workflow = stored(title)
  // Changes another step in the stored draft behind the editor's back, so its next save meets a
  // draft it does not know.
  workflows.write(workflow, workflow.draft_yaml.replace('Write the refusal', 'Say no'))

  // The first save is refused with a conflict, but the edit then stands on the newer draft. No
  // notice appears because the two changes touch different steps, and the second save carries
  // both.
  await expect(editor.save()).rejects.toMatchObject({ httpStatus: 409 })
  // The empty object matches any local edits but not null, so this checks that they still exist.
  expect(editor.state()).toMatchObject({ local: {}, notice: '' })
  await editor.save()
  expect(labelsOf(title)).toMatchObject({ draft: 'Mine', refuse: 'Say no' })

  editor.edit((graph) => relabel(graph, 'draft', 'Mine again'))
  // This time both sides change the same label. The person's text stays, the notice names the
  // conflict, and saving puts their version in place of the other.
  workflows.write(workflow, workflow.draft_yaml.replace('"Mine"', '"Theirs"'))
  await editor.refresh()
  expect(editor.state().notice).toContain('Label of “Mine again” changed elsewhere, too.')
  await editor.save()
  expect(labelsOf(title)).toMatchObject({ draft: 'Mine again' })
  editor.close()
})

it('brings edits back until they are saved or discarded', async () => {
  const title = 'File supplier invoices'
  const first = await open(title)
  first.edit((graph) => relabel(graph, 'find', 'Look for new ones'))
  first.close()
  const workflow = stored(title)
  workflows.write(workflow, workflow.draft_yaml.replace('File each one', 'File them'))

  const second = await open(title)
  // The restored edit and the colleague's change appear together. The third step has no label,
  // hence undefined.
  expect(second.state().local?.graph.nodes.map(({ label }) => label)).toEqual([
    'Look for new ones',
    'File them',
    undefined,
  ])
  second.discard()
  // A second is well past the 300 ms after which edits are kept, so a leftover timer would have
  // written the discarded edits back by now.
  await clock.advance(1000)
  second.close()
  const third = await open(title)
  expect(third.state().local).toBeNull()
  third.close()
})

it('keeps what somebody writes without a pause', async () => {
  const title = 'Reseller price list'
  const editor = await open(title)
  // An edit every 100 ms never leaves a pause of 300 ms. A timer that started over with each edit
  // would keep nothing. Here it runs on: edit 1 sets it for 300 ms, edit 4 for 600 ms, and so on.
  for (let words = 1; words <= 20; words += 1) {
    editor.edit((graph) => relabel(graph, 'tell', 'word '.repeat(words)))
    await clock.advance(100)
  }
  const kept = await keptValuesOf(connection, 'workflow', isRecord).read(stored(title).id)
  // The timer at 1,800 ms keeps 18 words, and the next is due at 2,100 ms, after the loop has
  // ended at 2,000 ms. Asking for 17 leaves room for one edit.
  expect(JSON.stringify(kept)).toContain('word '.repeat(17))
  editor.discard()
  editor.close()
})

it('keeps what is typed while an answer is late, on this visit and on the next', async () => {
  const title = 'Reseller price list'
  const first = await open(title)
  const wait = new AbortController()
  // Holds the draft request back until release() is called, so the editor cannot know whether the
  // deployment has the edit.
  const release = deployment.faults.hold({ path: /\/draft$/ })
  first.edit((graph) => relabel(graph, 'tell', 'Sent'))
  const saving = first.save(wait.signal)
  // Waits until the edit is marked as sent. Aborting earlier would test a save that never left.
  await expect.poll(() => first.state().local?.sent).toHaveLength(1)
  // Nobody waits longer than a minute: the form is free again.
  wait.abort()
  first.edit((graph) => relabel(graph, 'tell', 'Typed since'))
  first.close()
  // The second visit starts while the request is still held. It has to recognise "Sent" as the
  // person's own text once that arrives, and so must not report a conflict with it.
  const second = await open(title)
  release()
  await expect(saving).rejects.toThrow()
  expect(labelsOf(title).tell).toBe('Sent')
  expect(second.state()).toMatchObject({ local: {}, notice: '' })
  await second.save()
  expect(labelsOf(title).tell).toBe('Typed since')
  second.close()
})

it('waits until the file is checked that a colleague has just written', async () => {
  const title = 'Watch the carriers’ prices'
  const editor = await open(title)
  const [maria] = people
  const node = knowledge.nodes.find(({ path }) => path.endsWith('Carrier prices.wf.yaml'))
  if (!node || !maria) throw new Error('The file is gone.')
  editor.edit((graph) => relabel(graph, 'compare', 'Compare them'))
  const text = node.content.replace('Report a change', 'Tell me')
  knowledge.commit(node, text, { id: maria.id, label: 'A colleague' })
  await editor.refresh()
  expect(editor.state().workflow?.source?.validation_state).toBe('pending')

  let isSaved = false
  // Not awaited, because the save waits on the test clock, which moves only when the poll below
  // advances it. Awaiting it here would never end.
  void editor.save().then(() => (isSaved = true))
  await expect
    .poll(async () => {
      await clock.advance(500)
      return isSaved
    })
    .toBe(true)
  expect(labelsOf(title)).toMatchObject({ compare: 'Compare them', report: 'Tell me' })
  expect(node.content).toContain('Compare them')
  editor.close()
})

it('finishes a file that was begun and never registered', async () => {
  const title = 'Watch the carriers’ prices'
  const workflow = stored(title)
  const before = workflow.versions.length
  // Puts the workflow into the state of a registration that stopped halfway. Saving without any
  // edit must complete it and make exactly one version.
  if (workflow.source) workflow.source.state = 'prepared'
  workflow.pending_operation_id = 'begun'
  const editor = await open(title)
  await editor.save()
  expect(workflow).toMatchObject({ source: { state: 'bound' }, pending_operation_id: null })
  expect(workflow.versions).toHaveLength(before + 1)
  editor.close()
})

it.each([
  ['here', (editor: Awaited<ReturnType<typeof open>>) => editor.setActive(false)],
  ['by a colleague', () => Object.assign(stored('Weekly launch report'), { status: 'inactive' })],
])('switches on what was switched off %s after a lost answer', async (_, switchOff) => {
  // In the second case the editor has not heard that the workflow was switched off. The second
  // setActive(true) must still take effect and not pass for a repeat of the one whose answer was
  // lost.
  const title = 'Weekly launch report'
  const editor = await open(title)
  deployment.faults.add({ path: /\/activation$/, cut: 'answer' })
  await expect(editor.setActive(true)).rejects.toThrow()
  await switchOff(editor)
  await editor.setActive(true)
  expect(stored(title).status).toBe('live')
  editor.close()
})
