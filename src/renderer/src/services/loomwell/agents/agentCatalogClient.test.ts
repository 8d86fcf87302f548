/*
 * Runs the agent catalog client against a started deployment, once for each way of connecting in
 * runtimes. The first test takes one agent from draft to deletion, and its steps depend on their
 * order, because each write names the version that an earlier answer gave. The other tests read
 * what an agent can be given and check that an unfamiliar capability value survives listing.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { runtimes } from '../testing/runtimes'
import { createAgentCatalogClient, type AgentDraftFields } from './agentCatalogClient'

/**
 * Shared by the tests that run per runtime, so what one run leaves behind is there for the next.
 */
const deployment = await startDeployment()

const fields: AgentDraftFields = {
  name: 'Proofreader',
  description: 'Finds mistakes.',
  instructions: 'Read every word.',
  model_policy: { mode: 'inherit_default' },
  thinking_policy: { mode: 'pinned', level: 'low' },
  capabilities: {
    loomwell: 'read_only',
    history: false,
    web_search: false,
    max_web_searches: 5,
    external_image_search: false,
    google: false,
    microsoft: false,
    pdf: true,
    notifications: false,
    schedules: false,
    analysis: false,
  },
  mcp_connector_ids: [],
}

it.each(runtimes)('drafts, commits and retires an agent %s', async (_, connect) => {
  const client = createAgentCatalogClient(connect(signInTo(deployment).session))
  // The agent is created without capabilities and connectors; they first arrive with the draft
  // update below, whose pdf: true is looked for after the commit.
  const { capabilities: _capabilities, mcp_connector_ids: _ids, ...newAgent } = fields
  const { item, draft } = await client.createAgent(newAgent)
  const selector = item.definition_id ?? ''
  const edited = await client.updateAgentDraft(selector, {
    ...fields,
    expected_draft_version: draft.draft_version,
  })
  expect(await client.validateAgentDraft(selector)).toMatchObject({ valid: true })
  // The selector keeps the keys of different runs apart on the shared deployment, and the numbers
  // separate the commit, the group and the group's member.
  const commit = { idempotency_key: `${selector} 1`, builder_chat_id: 'chat' }
  const committed = await client.commitAgentDraft(selector, {
    ...commit,
    expected_draft_version: edited.draft_version,
    expected_definition_version: item.lock_version ?? 0,
  })
  expect(committed).toMatchObject({ draft: null, capabilities: { pdf: true } })

  let version = committed.lock_version ?? 0
  // A function, so that each call reads the version as it stands at that moment.
  const expected = () => ({ expected_definition_version: version })
  const second = await client.createAgentDraft(selector, expected())
  expect(await client.getAgentDraft(selector)).toEqual(second)
  const group = await client.createAgentCommitGroup({
    ...commit,
    idempotency_key: `${selector} 2`,
    members: [
      {
        selector,
        expected_draft_version: second.draft_version,
        ...expected(),
        idempotency_key: `${selector} 3`,
      },
    ],
  })
  // Creating the group does not have to mean that it is finished, so its state is polled.
  const stateOfGroup = async () => (await client.getAgentCommitGroup(group.group_id)).state
  await expect.poll(stateOfGroup).toBe('succeeded')
  // Only the state of the group is read, so the new version is counted by hand: the group's commit
  // raises it by one. Creating or discarding a draft leaves it alone.
  version += 1
  const third = await client.createAgentDraft(selector, expected())
  const discarded = { expected_draft_version: third.draft_version }
  expect(await client.discardAgentDraft(selector, discarded)).toMatchObject({ draft: null })

  // Each change answers with the version that the next one must name, so these calls cannot run in
  // parallel.
  for (const change of ['disableAgent', 'enableAgent', 'archiveAgent', 'restoreAgent'] as const) {
    version = (await client[change](selector, expected())).lock_version ?? 0
  }
  // An outdated version is refused with a conflict and the agent stays, which lets the next call
  // delete it.
  await expect(
    client.deleteAgent(selector, { expected_definition_version: 0 }),
  ).rejects.toMatchObject({ httpStatus: 409 })
  await client.deleteAgent(selector, expected())
  const agents = await client.listAgents()
  expect(agents.map(({ definition_id }) => definition_id)).not.toContain(selector)

  // Resetting addresses an agent by its key, not by its definition id, so one with a key is
  // picked.
  const [seeded] = agents.filter(({ key }) => key !== null)
  const reset = { expected_definition_version: seeded?.lock_version ?? 0 }
  expect(await client.resetAgentToSeed(seeded?.key ?? '', reset)).toMatchObject({
    seed_key: seeded?.key,
  })
})

it.each(runtimes)('offers what an agent can be given %s', async (_, connect) => {
  const client = createAgentCatalogClient(connect(signInTo(deployment).session))
  expect(await client.listAgentModels()).toContainEqual(
    expect.objectContaining({ model_id: 'lumen-2', available: true }),
  )
  expect((await client.listAgentCapabilityGroups()).map(({ id }) => id)).toContain('web_search')
  // The list of connectors may be empty, while at least one Space must be offered.
  expect(await client.listAgentMcpConnectors()).toBeInstanceOf(Array)
  expect(await client.listAgentSpaces()).not.toEqual([])
})

it('lists an agent whose access to Spaces is of a kind that only newer deployments know', async () => {
  // This test has a deployment of its own because it alters the stored agents.
  const newer = await startDeployment()
  const capabilities = { loomwell: 'suggest' }
  // Replaces the researcher's whole capabilities, so the client meets both an unfamiliar value and
  // a record without the other members. If no researcher existed, the change would be lost and the
  // last expectation would fail.
  Object.assign(newer.data.agents.find(({ key }) => key === 'researcher') ?? {}, { capabilities })
  const client = createAgentCatalogClient(connectAsPage(signInTo(newer).session))
  const agents = await client.listAgents()
  expect(agents.find(({ key }) => key === 'researcher')).toMatchObject({ capabilities })
})
