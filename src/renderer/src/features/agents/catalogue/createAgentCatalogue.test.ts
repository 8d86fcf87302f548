/*
 * Runs the catalogue against a sample deployment that is started anew for each test. `open` starts
 * a catalogue and waits for its first list; the tests then compare what its state says, what the
 * deployment has stored and which requests went out. Faults hold back or cut answers to bring
 * about outcomes that nobody knows. Writing to `deployment.data` directly plays a colleague or the
 * Builder, whose change the catalogue hasn't read yet.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { atEnd } from '@shared/testing/atEnd'
import { beforeEach, expect, it } from 'vitest'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import type {
  AgentDraftFields,
  NewAgent,
} from '@renderer/services/loomwell/agents/agentCatalogClient'
import { DEFAULT_CAPABILITIES } from '@renderer/services/loomwell/agents/capabilities'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createAgentCatalogue } from './createAgentCatalogue'

let deployment: SampleDeployment
beforeEach(async () => {
  deployment = await startDeployment()
})

const fields = (change: Partial<AgentDraftFields> = {}): AgentDraftFields => ({
  name: 'Researcher',
  instructions: 'Search first.',
  model_policy: { mode: 'inherit_default' },
  thinking_policy: { mode: 'inherit' },
  capabilities: DEFAULT_CAPABILITIES,
  mcp_connector_ids: [],
  ...change,
})

/**
 * A new agent goes out without capabilities and connectors, so both are taken out of the common
 * fields.
 */
function newAgent(name: string): NewAgent {
  const { capabilities: _, mcp_connector_ids: __, ...agent } = fields({ name })
  return agent
}

/** What a browser keeps, as long as the test. */
function browserValues() {
  // Handed out next to the values so that tests can see which keys are left. Two catalogues opened
  // with the same values act as one browser before and after a restart.
  const items = new Map<string, string>()
  return { values: createStoredValues(() => memoryStorage(items)), items }
}

/** Shows the agents as a page does. */
async function open(
  values = browserValues().values,
  connection = testConnection(signInTo(deployment).session),
) {
  const catalogue = createAgentCatalogue(connection, values)
  const close = catalogue.start()
  atEnd(close)
  // Until the first list is there, `find` knows no agent, and changes such as `remove` would only
  // return false.
  await expect.poll(() => catalogue.agents.store.getState().data).not.toBeNull()
  const names = () => catalogue.agents.store.getState().data?.map(({ name }) => name) ?? []
  return { ...catalogue, connection, close, names, state: catalogue.store.getState }
}

/**
 * Gives the deployment's own record, found by key or by definition id. Changing it changes what
 * the deployment has.
 */
const stored = (selector: string) =>
  deployment.data.agents.find(({ key, definition_id }) => [key, definition_id].includes(selector))

/**
 * Opens a draft and saves new instructions in it. A save that fails ends the test here and not in
 * some later expectation.
 */
async function draftOf(
  catalogue: Awaited<ReturnType<typeof open>>,
  selector: string,
  text: string,
) {
  await catalogue.openDraft(selector)
  expect(await catalogue.saveDraft(selector, fields({ instructions: text }))).toBe(true)
}

const reads = () => deployment.traffic.to('GET', '/v1/agents')

/**
 * Only the part of a commit request that the tests look at; the cast below checks nothing.
 */
interface Sent {
  members: { selector: string; idempotency_key: string }[]
  idempotency_key: string
}
const sent = (method: string, path: string) =>
  deployment.traffic.to(method, path).map(({ body }) => body as Sent)

it('goes on with a group of commits after a restart, and says which draft has failed', async () => {
  const { values, items } = browserValues()
  const first = await open(values)
  for (const selector of ['researcher', 'editor', 'translator'])
    await draftOf(first, selector, `${selector}, group`)
  // Puts the deployment one version ahead of what the catalogue has read, so the commit of this
  // one agent fails while the other two go through.
  const colleague = stored('editor')
  if (colleague?.lock_version) colleague.lock_version += 1
  // The group can be sent, but the question about its progress gets no answer, so the first
  // catalogue can't finish it.
  const release = deployment.faults.hold({ method: 'GET', path: /commit-groups/ })
  void first.commitAll('chat')
  // The pattern allows no comma, and the keys are joined by commas: it matches only when exactly
  // one key is stored.
  await expect.poll(() => [...items.keys()].join()).toMatch(/^loomwell-agent-commit-group:[^,]*$/)
  // Has to come before the release, or the first catalogue could still learn the outcome and clear
  // the stored group itself.
  first.close()
  release()

  const second = await open(values)
  expect(second.state().isCommittingAll).toBe(true)
  await expect.poll(() => second.state().isCommittingAll).toBe(false)
  expect([...second.state().failedDrafts.keys()]).toEqual(['editor'])
  // The second catalogue has only asked about the group and not sent it again.
  expect(sent('POST', '/v1/agents/commit-groups')).toHaveLength(1)
  expect(items.size).toBe(0)
  expect(stored('translator')).toMatchObject({ instructions: 'translator, group', draft: null })
  // A later version of the draft has not failed yet.
  await second.saveDraft('editor', fields({ instructions: 'again' }))
  // Failed drafts are kept as id and version, so after another save the stored mark no longer fits
  // the draft.
  expect(second.state().failedDrafts.get('editor')).not.toBe(
    `${stored('editor')?.draft?.id}:${stored('editor')?.draft?.draft_version}`,
  )
  await second.discardAll()
})

it('commits a later draft that has the version of an earlier one', async () => {
  const catalogue = await open()
  // A commit takes the draft away, so the second round opens a new one, whose version counts from
  // the start again.
  for (const text of ['First text', 'Second text']) {
    await draftOf(catalogue, 'researcher', text)
    await catalogue.commitAll('chat')
    expect(stored('researcher')).toMatchObject({ instructions: text, draft: null })
  }
  const [one, other] = sent('POST', '/v1/agents/commit-groups')
  // Everything but the key and the expected version has to be equal, the draft's version included.
  // This proves that the two rounds really are alike.
  expect(one?.members).toEqual([
    {
      ...other?.members[0],
      idempotency_key: expect.any(String),
      expected_definition_version: expect.any(Number),
    },
  ])
  // A key made of agent and version alone would be the same in both rounds, and the second text
  // could pass for a repeat of the first.
  expect(one?.members[0]?.idempotency_key).not.toBe(other?.members[0]?.idempotency_key)
})

it('sends the same group again while nobody knows whether it has arrived', async () => {
  const catalogue = await open()
  await draftOf(catalogue, 'researcher', 'Once')
  deployment.faults.add({ method: 'POST', path: '/v1/agents/commit-groups', cut: 'answer' })
  await catalogue.commitAll('chat')
  expect(catalogue.state().error).not.toBe('')
  await catalogue.commitAll('chat')
  const [one, other] = sent('POST', '/v1/agents/commit-groups')
  // Compares the whole bodies, with the key of the group and those of its members: that is how the
  // deployment can recognise a repeat.
  expect(one).toEqual(other)
  expect(stored('researcher')).toMatchObject({ instructions: 'Once', draft: null })
})

it('forgets a group that the deployment no longer knows', async () => {
  const { values, items } = browserValues()
  const { connection, close } = await open(values)
  close()
  const { instanceId, userId } = connection.session
  // A group that this deployment has never had. The stored key contains instance and user, so the
  // next `open` needs the same connection to find it.
  values.writeText(`loomwell-agent-commit-group:${instanceId}::${userId}`, 'gone')
  const catalogue = await open(values, connection)
  await expect.poll(() => items.size).toBe(0)
  expect(catalogue.state().error).toBe('')
})

it('saves on top of what a colleague has changed, at the second press', async () => {
  const catalogue = await open()
  await draftOf(catalogue, 'researcher', 'Mine')
  const draft = stored('researcher')?.draft
  // The next save still expects the old version and meets a conflict. That failure makes the
  // catalogue read the agents again, so the same save succeeds at the second press.
  if (draft) draft.draft_version += 5
  expect(await catalogue.saveDraft('researcher', fields({ instructions: 'Newer' }))).toBe(false)
  expect(catalogue.state().error).toBe(
    'This draft changed elsewhere. Review it, then update again.',
  )
  expect(await catalogue.saveDraft('researcher', fields({ instructions: 'Newer' }))).toBe(true)
  // With null for the chat the commit is refused, and the draft stays as it is for the next call.
  expect(await catalogue.commitDraft('researcher', null)).toBe(false)
  expect(catalogue.state().error).toMatch('Agent Builder is still loading.')
  expect(await catalogue.commitDraft('researcher', 'chat')).toBe(true)
  expect(stored('researcher')).toMatchObject({ instructions: 'Newer', draft: null })
})

it('never shows an agent again that was deleted while the list was read', async () => {
  const catalogue = await open()
  const scout = stored('market-scout')
  // A copy of the array, so the agent is still in it after the deployment has deleted its own.
  const listWithIt = { items: [...deployment.data.agents] }
  const release = deployment.faults.hold({
    method: 'GET',
    path: '/v1/agents',
    answer: { status: 200, body: listWithIt },
  })
  // The reading has to start before the removal, so that its outdated answer arrives after it.
  catalogue.refreshSoon()
  expect(await catalogue.remove('market-scout')).toBe(true)
  const seen = new Set<string>()
  // Collects the names at every change of the store, because an agent that appears only for a
  // moment would escape the check at the end. It subscribes before the old answer is released.
  catalogue.agents.store.subscribe(() => catalogue.names().forEach((name) => seen.add(name)))
  release()
  await expect.poll(() => reads().every(({ status }) => status === 200)).toBe(true)
  expect(catalogue.names()).not.toContain(scout?.name)
  expect([...seen]).not.toContain(scout?.name)
})

it('reads the list twice at most, however many drafts the Builder changes at once', async () => {
  const catalogue = await open()
  // The reading that `open` has caused doesn't count.
  deployment.traffic.clear()
  for (let change = 0; change < 20; change += 1) catalogue.refreshSoon()
  await expect.poll(() => reads().filter(({ status }) => status === 200).length).toBe(2)
  // The poll has seen two answered readings; this rules out a third that was sent as well.
  expect(reads()).toHaveLength(2)
})

it('makes an agent once, also when the answer is lost', async () => {
  const catalogue = await open()
  const agent = newAgent('Proofreader')
  deployment.faults.add({ method: 'POST', path: '/v1/agents', cut: 'answer' })
  // The list would show whether the agent was made, so it has to fail too for the outcome to stay
  // unknown.
  deployment.faults.add({ method: 'GET', path: '/v1/agents', answer: { status: 503 } })
  expect(await catalogue.create(agent)).toBeNull()
  const made = await catalogue.create(agent)
  // It can be committed as it is.
  await expect
    .poll(() => catalogue.find(made ?? '')?.draft)
    .toMatchObject({ draft_version: 1, validation_status: 'valid' })
  expect(catalogue.names().filter((name) => name === 'Proofreader')).toHaveLength(1)
  // The second call has found the agent of the first instead of sending another request.
  expect(deployment.traffic.to('POST', '/v1/agents')).toHaveLength(1)
})

it('makes whatever people ask for next, although nobody knows what became of the agent before', async () => {
  const catalogue = await open()
  deployment.faults.add({ method: 'POST', path: '/v1/agents', cut: 'answer' })
  deployment.faults.add({ method: 'GET', path: '/v1/agents', answer: { status: 503 } })
  expect(await catalogue.create(newAgent('Subtitler'))).toBeNull()
  expect(await catalogue.create(newAgent('Interpreter'))).not.toBeNull()
  await expect.poll(catalogue.names).toEqual(expect.arrayContaining(['Subtitler', 'Interpreter']))
  // Whoever sees it there, and asks for the same, wants another one.
  catalogue.clearOutcome()
  // After `clearOutcome` the same wish is a new one, unlike in the test before: now there are two
  // of that name.
  await catalogue.create(newAgent('Subtitler'))
  expect(catalogue.names().filter((name) => name === 'Subtitler')).toHaveLength(2)
})

it('names the runs that keep an agent from being deleted', async () => {
  const catalogue = await open()
  // The second run has no status and is left out of the message, which therefore ends with r1.
  const runs = [{ id: 'r1', status: 'running' }, { id: 'r2' }]
  const body = { code: 'active_runs', message: 'At work', details: { runs } }
  deployment.faults.add({ method: 'DELETE', answer: { status: 409, body } })
  expect(await catalogue.remove('researcher')).toBe(false)
  expect(catalogue.state().error).toMatch(/finish first: r1 \(running\)$/)
  // The agent is free for another change after a failed one, too.
  expect(catalogue.state().changing.size).toBe(0)
})

it('takes back a draft that was only looked at, and none that the Builder has changed', async () => {
  const catalogue = await open()
  await catalogue.openDraft('researcher')
  // Closing and opening overlap here; the draft has to survive, still at version 1.
  await Promise.all([catalogue.closeDraft('researcher'), catalogue.openDraft('researcher')])
  expect(stored('researcher')?.draft?.draft_version).toBe(1)
  const draft = stored('researcher')?.draft
  if (draft) draft.draft_version += 1
  await catalogue.closeDraft('researcher')
  // `toBe` asks for the very same object: the draft was neither deleted nor made anew.
  expect(stored('researcher')?.draft).toBe(draft)
  await catalogue.discardAll()
})

it('leaves a draft committable when its agent is switched off and on', async () => {
  const catalogue = await open()
  await draftOf(catalogue, 'researcher', 'Switched')
  await catalogue.changeState('researcher', 'disable')
  await catalogue.changeState('researcher', 'enable')
  expect(await catalogue.commitDraft('researcher', 'chat')).toBe(true)
})

it('checks a draft, and gives an agent back what it came with', async () => {
  const catalogue = await open()
  // Blank instructions can be saved, but they don't pass the check.
  await draftOf(catalogue, 'editor', ' ')
  expect(await catalogue.validateDraft('editor')).toBe(false)
  expect(catalogue.state().notice).toBe('Draft needs changes before it can be committed.')
  expect(await catalogue.resetDraft('editor')).toBe(true)
  expect(await catalogue.validateDraft('editor')).toBe(true)
  // Saving had named the draft 'Researcher', the default of `fields`; the reset brings back the
  // name from the seed.
  expect(catalogue.find('editor')?.draft?.name).toBe('Editor')

  const made = await catalogue.create(newAgent('Without a seed'))
  expect(await catalogue.resetDraft(made ?? '')).toBe(false)
  expect(catalogue.state().error).toMatch(/^This Agent no longer has a built-in seed\./)
  await catalogue.discardAll()
})
