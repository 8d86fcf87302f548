/*
 * Drives the workspace api against one deployment that the tests here share. The first test runs
 * once for each protocol and hands on what the answers return: the draft's version goes into the
 * save, the saved version into activation and run. The other two put made-up answers in place with
 * `deployment.faults` and check that a part that cannot be read is dropped while the rest comes
 * through.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { expect, it } from 'vitest'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { createWorkflowWorkspaceApi, type WorkflowProtocol } from './workspaceApi'

const deployment = await startDeployment()
const { session } = signInTo(deployment)
const apiOf = (protocol: WorkflowProtocol) =>
  createWorkflowWorkspaceApi(connectAsPage(session), protocol)

it.each([2, 3] as const)(
  'takes a workflow from its first draft to its last run, in protocol %i',
  async (protocol) => {
    const api = apiOf(protocol)
    const { id, draft_graph, draft_version } = await api.create(`new ${protocol}`)
    if (!draft_graph) throw new Error('There is no draft')
    const graph = {
      ...draft_graph,
      name: `Count ${protocol}`,
      trigger: { id: 'start', type: 'webhook' },
      nodes: [{ id: 'done', type: 'end' }],
    }
    const draft = { graph, expected_draft_version: draft_version, idempotency_key: 'draft' }
    const written = await api.updateDraft(id, draft)
    // Takes the draft version from the answer to the update rather than from `create`, since a
    // save is refused once the draft has changed.
    const saved = await api.save(id, {
      expected_draft_version: written.draft_version,
      idempotency_key: 'save',
    })
    const version = { expected_version_id: saved.active_version_id ?? '', idempotency_key: 'go' }
    await api.activation(id, { ...version, active: true })
    const run = await api.run(id, { ...version, input_text: '7' })
    const { items } = await api.centre({ search: graph.name, status: 'live' })
    // `toMatchObject` compares the length of arrays too, so the search has to find this workflow
    // alone.
    expect(items).toMatchObject([
      {
        workflow: { title: graph.name, saved_trigger_kind: 'webhook' },
        latest_run: { id: run.id },
      },
    ])
    // One run in all: the activation before it started none.
    expect((await api.runs({ workflowId: id, status: 'all' })).runs).toHaveLength(1)
    await api.deleteWorkflow(id)
    expect((await api.list()).map((workflow) => workflow.id)).not.toContain(id)
  },
)

it('keeps what it does not know of a graph, and shows a workflow whose draft cannot be read', async () => {
  const api = apiOf(3)
  // Needs a workflow that the deployment has without the first test, which deletes its own.
  const [workflow] = await api.list()
  const nodes = [{ id: 'wait', type: 'wait', days: 3 }]
  // Lays `change` over a row that can be read, so only the changed field can spoil the answer. The
  // id asked for below may be "w", as `workflow` does not compare it with the id in the answer.
  const answer = (change: object) =>
    deployment.faults.add({
      answer: { status: 200, body: { workflow: { ...workflow, ...change } } },
    })
  answer({ draft_graph: { ...workflow?.draft_graph, nodes } })
  expect((await api.workflow('w')).draft_graph?.nodes).toEqual(nodes)
  answer({ draft_graph: { nodes: 'none' } })
  expect(await api.workflow('w')).toMatchObject({ title: workflow?.title, draft_graph: null })
})

it('shows what an agent wrote, and takes an answer to it, although its work cannot be read', async () => {
  const api = apiOf(3)
  const answer = (body: object) =>
    deployment.faults.add({ answer: { status: 200, body: { workflow_run_id: 'run', ...body } } })
  // Only the history is unreadable here, so it alone becomes null and the message stays.
  const attempt = { id: 'first', output_message: 'Send it?', work_history: { version: 2 } }
  const readable = { ...attempt, work_history: null }
  answer({ node_id: 'write', attempts: [attempt] })
  expect((await api.nodeThread('run', 'write')).attempts).toEqual([readable])
  const state = { status: 'waiting_for_human', actionable: true, state_generation: 1, choices: [] }
  // The same attempt, now nested as a record's predecessor, has to be mended there as well.
  answer({ node_id: 'ask', ...state, records: [{ wait_seq: 4, predecessor: attempt }] })
  expect((await api.review('run')).records).toEqual([{ wait_seq: 4, predecessor: readable }])
})
