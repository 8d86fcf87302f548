/*
 * Serves the agents and their life from draft to deletion. Content is edited in a draft beside the
 * agent and reaches the agent only through `commit`, which checks versions and validity first. Two
 * counters guard against lost changes: `lock_version` rises with commits and lifecycle changes,
 * `draft_version` with edits, and a request that names an outdated one is refused as a conflict.
 * Most handlers find the agent by `agentOf` and change the stored object in place. The catalogue
 * routes at the end list what an agent can be given.
 */
import { z } from 'zod'
import {
  agentSeeds,
  contentOf,
  createAgent,
  createDraft,
  defaultCapabilities,
  hashOf,
  selectorOf,
  validateDraft,
  type Agent,
  type AgentDraft,
} from '../data/agents.ts'
import { isFinished } from '../data/runs.ts'
import { conflict, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

/**
 * The mode decides which fields are allowed: `pinned` needs both provider and model, while
 * `inherit_default` refuses them.
 */
const modelPolicy = z.discriminatedUnion('mode', [
  z.strictObject({ mode: z.literal('inherit_default') }),
  z.strictObject({ mode: z.literal('pinned'), provider: z.string(), model: z.string() }),
])
const thinkingPolicy = z.discriminatedUnion('mode', [
  z.strictObject({ mode: z.literal('inherit') }),
  z.strictObject({
    mode: z.literal('pinned'),
    level: z.enum(['none', 'low', 'medium', 'high', 'xhigh']),
  }),
])
/**
 * Every field is required, so an edit has to send the complete set and cannot switch a single
 * capability.
 */
const capabilities = z.strictObject({
  loomwell: z.enum(['off', 'read_only', 'read_write']),
  history: z.boolean(),
  web_search: z.boolean(),
  max_web_searches: z.int().min(1).max(20),
  external_image_search: z.boolean(),
  google: z.boolean(),
  microsoft: z.boolean(),
  pdf: z.boolean(),
  notifications: z.boolean(),
  schedules: z.boolean(),
  analysis: z.boolean(),
})
/**
 * Capabilities and connectors are not accepted here; a new agent starts with the defaults and gets
 * others by an edit of its draft.
 */
const newAgent = z.strictObject({
  name: z.string().min(1),
  description: z.string().optional(),
  instructions: z.string(),
  model_policy: modelPolicy,
  thinking_policy: thinkingPolicy,
})

/** The version that the caller saw, or the hash of what they saw while nothing was stored. */
const expectation = {
  expected_definition_version: z.int().nonnegative().optional(),
  base_effective_hash: z.string().optional(),
}
const member = z.strictObject({
  selector: z.string(),
  expected_draft_version: z.int(),
  expected_definition_version: z.int(),
  idempotency_key: z.string(),
})

export function agentRoutes({ signedIn }: Routes, { data, idempotent }: World) {
  const { agents } = data
  // Finished commit groups by their id, kept in memory so that callers can ask for the outcome.
  const groups = new Map<string, { group_id: string; state: string; members: unknown[] }>()

  function agentOf(selector: string): Agent {
    // An agent answers to its key as well as its definition id. The stored object is returned, so
    // changes to it last.
    const agent = agents.find((each) => [each.key, each.definition_id].includes(selector))
    if (!agent) throw notFound('No such agent')
    return agent
  }
  function draftOf(agent: Agent): AgentDraft {
    if (!agent.draft) throw notFound('This agent has no draft')
    return agent.draft
  }
  function requireVersion(agent: Agent, expected: number | undefined) {
    // A caller that names no version skips the check; the schemas decide where one is required.
    if (expected !== undefined && expected !== agent.lock_version) {
      throw conflict('The agent was changed elsewhere')
    }
  }
  function requireDraftVersion(draft: AgentDraft, expected: number | undefined) {
    if (expected !== undefined && expected !== draft.draft_version) {
      throw conflict('The draft was changed elsewhere')
    }
  }
  function commit(
    agent: Agent,
    body: { expected_draft_version: number; expected_definition_version: number },
  ) {
    // All checks come before the write, so a refused commit leaves both agent and draft untouched.
    // The order also decides which error is seen when several apply: no draft, an outdated draft,
    // an outdated agent, then invalid content.
    const draft = draftOf(agent)
    requireDraftVersion(draft, body.expected_draft_version)
    requireVersion(agent, body.expected_definition_version)
    if (!validateDraft(draft))
      throw invalid('draft', 'The draft needs changes before it can be committed')
    // Copies the draft's content onto the agent, makes it launchable and drops the draft in one
    // step. Version 4 becomes 5, so others who still hold 4 get a conflict on their next change.
    return Object.assign(agent, contentOf(draft), {
      content_hash: draft.content_hash,
      lock_version: agent.lock_version + 1,
      launchable: true,
      draft: null,
    })
  }

  signedIn.get('/agents', {}, () => ({ items: agents }))
  signedIn.post('/agents', { body: newAgent }, ({ body }) => {
    // The defaults stand before the body, so a description that was sent replaces the empty one.
    const content = {
      description: '',
      capabilities: defaultCapabilities,
      mcp_connector_ids: [],
      ...body,
    }
    // The agent is listed at once, but cannot be launched until its first draft is committed.
    const agent = { ...createAgent(content, null), launchable: false }
    agent.draft = createDraft(agent, 'create')
    // New agents go to the front of the list.
    agents.unshift(agent)
    return { item: agent, draft: agent.draft }
  })

  const group = z.strictObject({
    builder_chat_id: z.string(),
    idempotency_key: z.string(),
    members: z.array(member).min(1),
  })
  signedIn.post('/agents/commit-groups', { body: group }, ({ body }) =>
    idempotent.once('agent commit group', body.idempotency_key, body, () => {
      const members = body.members.map((each) => {
        // Each member is caught on its own: a failure neither stops the later ones nor undoes the
        // earlier ones. Members are committed in the order sent, so the same agent twice fails the
        // second time, its draft being gone.
        try {
          commit(agentOf(each.selector), each)
          return { selector: each.selector, state: 'succeeded' }
        } catch {
          // Whatever the reason, even an unknown agent or an invalid draft, a failed member
          // carries this one code.
          return { selector: each.selector, state: 'failed', code: 'stale_revision' }
        }
      })
      // One failed member marks the whole group as failed, even though the others stay committed.
      const failed = members.some(({ state }) => state === 'failed')
      const created = { group_id: newId(), state: failed ? 'failed' : 'succeeded', members }
      groups.set(created.group_id, created)
      // The work is done by now, but the answer says `running`, so a caller learns the outcome by
      // asking for the group. The stored entry keeps the final state.
      return { ...created, state: 'running' }
    }),
  )
  signedIn.get('/agents/commit-groups/:groupId', {}, ({ param }) => {
    const found = groups.get(param('groupId'))
    if (!found) throw notFound('No such commit')
    return found
  })

  signedIn.get('/agents/:selector', {}, ({ param }) => agentOf(param('selector')))
  const deletion = z.strictObject({
    expected_definition_version: z.int().optional(),
    expected_effective_hash: z.string().optional(),
  })
  signedIn.delete('/agents/:selector', { body: deletion }, ({ body, param }) => {
    const agent = agentOf(param('selector'))
    requireVersion(agent, body.expected_definition_version)
    // Runs that are not finished block the deletion. The conflict carries them, so that the caller
    // can show what the agent is still doing.
    const active = data.runs.runs.filter(
      (run) => run.agent_selector === selectorOf(agent) && !isFinished(run.status),
    )
    if (active.length > 0) {
      throw conflict('This agent is at work', { code: 'active_runs', details: { runs: active } })
    }
    // The agent was found in this same list above, so the index is valid.
    agents.splice(agents.indexOf(agent), 1)
    return { definition_id: agent.definition_id }
  })

  const DRAFT = '/agents/:selector/draft'
  signedIn.get(DRAFT, {}, ({ param }) => draftOf(agentOf(param('selector'))))
  signedIn.post(
    DRAFT,
    { body: z.strictObject({ expected_definition_version: z.int() }) },
    ({ body, param }) => {
      const agent = agentOf(param('selector'))
      // An agent has one draft at a time. Refusing here keeps a second editor from overwriting the
      // work of the first.
      if (agent.draft) throw conflict('This agent has a draft already')
      requireVersion(agent, body.expected_definition_version)
      agent.draft = createDraft(agent, 'edit')
      return agent.draft
    },
  )
  // Although the route is a PATCH, nearly the whole content is required. Unlike at creation, the
  // name may be empty, since a draft may be unfinished.
  const edit = z.strictObject({
    name: z.string(),
    description: z.string().optional(),
    instructions: z.string(),
    model_policy: modelPolicy,
    thinking_policy: thinkingPolicy,
    capabilities,
    mcp_connector_ids: z.array(z.string()),
    expected_draft_version: z.int().optional(),
    base_effective_hash: z.string().optional(),
  })
  signedIn.patch(DRAFT, { body: edit }, ({ body, param }) => {
    const draft = draftOf(agentOf(param('selector')))
    // Version and hash are taken out so that only content is written into the draft.
    const { expected_draft_version, base_effective_hash: _hash, ...fields } = body
    requireDraftVersion(draft, expected_draft_version)
    // Leaving out the description clears it, because the empty default is written before the
    // fields that were sent.
    Object.assign(draft, { description: '' }, fields)
    // Has to follow the assignment, or the hash would describe the content before this edit.
    draft.content_hash = hashOf(draft)
    draft.draft_version += 1
    // The result is not read, so a draft that fails validation is saved all the same. It is
    // `commit` that refuses it.
    validateDraft(draft)
    return { draft }
  })
  signedIn.delete(
    DRAFT,
    { body: z.strictObject({ expected_draft_version: z.int() }) },
    ({ body, param }) => {
      const agent = agentOf(param('selector'))
      requireDraftVersion(draftOf(agent), body.expected_draft_version)
      // Drops only the draft. The agent keeps its content and version, and one that was never
      // committed stays in the list.
      agent.draft = null
      return { item: agent }
    },
  )
  signedIn.post(`${DRAFT}/validate`, {}, ({ param }) => {
    const draft = draftOf(agentOf(param('selector')))
    return { valid: validateDraft(draft), draft }
  })
  const commitBody = z.strictObject({
    expected_draft_version: z.int(),
    expected_definition_version: z.int(),
    idempotency_key: z.string(),
    builder_chat_id: z.string(),
  })
  signedIn.post(`${DRAFT}/commit`, { body: commitBody }, ({ body, param }) => {
    const agent = agentOf(param('selector'))
    // The agent's id is part of the scope, so one idempotency key used for two agents names two
    // separate commits.
    return idempotent.once(`${agent.definition_id} commit`, body.idempotency_key, body, () => ({
      item: commit(agent, body),
    }))
  })

  const reset = z.strictObject({ ...expectation, expected_draft_version: z.int().optional() })
  signedIn.post('/agents/:selector/reset-to-seed', { body: reset }, ({ body, param }) => {
    const agent = agentOf(param('selector'))
    // Only agents with a key can have a seed, so those made by people end in the error below.
    const seed = agent.key ? agentSeeds[agent.key] : undefined
    if (!seed) throw notFound('This agent did not come with the deployment')
    requireVersion(agent, body.expected_definition_version)
    // Puts the seed's content into a draft, in place of any draft that was there. The agent itself
    // changes only when that draft is committed.
    agent.draft = createDraft(agent, 'seed_reset', seed)
    return agent.draft
  })
  // Archiving also disables the agent and discards its draft. Restoring does not bring these back,
  // so a restored agent has to be enabled separately.
  const lifecycle = {
    enable: { enabled: true },
    disable: { enabled: false },
    archive: { archived: true, enabled: false, draft: null },
    restore: { archived: false },
  }
  for (const [action, change] of Object.entries(lifecycle)) {
    signedIn.post(
      `/agents/:selector/${action}`,
      { body: z.strictObject(expectation) },
      ({ body, param }) => {
        const agent = agentOf(param('selector'))
        requireVersion(agent, body.expected_definition_version)
        // The version goes up even if the agent was in that state already, so a repeat that
        // expects the old version gets a conflict.
        return Object.assign(agent, change, { lock_version: agent.lock_version + 1 })
      },
    )
  }

  signedIn.get('/agent-catalog/models', {}, () => ({
    models: data.aiProviders.flatMap((provider) =>
      provider.models.map(({ model_id }) => ({
        provider_label: provider.name,
        model_id,
        display_name: model_id,
        available: provider.is_active,
        supported_thinking_levels: ['none', 'low', 'medium', 'high'],
      })),
    ),
  }))
  // Except for `max_web_searches`, which is a limit and not a switch, the ids are the field names
  // of the `capabilities` schema and have to stay in step with it.
  const capabilityGroups: [id: string, label: string, description: string][] = [
    ['loomwell', 'Loomwell', 'Read and write the Spaces that the person may use'],
    ['history', 'Conversation history', 'Look things up in earlier chats'],
    ['web_search', 'Web search', 'Search the public web'],
    ['external_image_search', 'Image search', 'Find pictures that may be used freely'],
    ['google', 'Google', 'Mail, calendar and files of a connected account'],
    ['microsoft', 'Microsoft', 'Mail, calendar and files of a connected account'],
    ['pdf', 'PDF tools', 'Read and make PDF files'],
    ['notifications', 'Notifications', 'Send notes to colleagues'],
    ['schedules', 'Schedules', 'Run tasks at a later time'],
    ['analysis', 'Analysis', 'Calculate with data in a sandbox'],
  ]
  // Only `loomwell` has graded modes, as in the schema; null marks a group that is simply on or
  // off.
  signedIn.get('/agent-catalog/capability-groups', {}, () =>
    capabilityGroups.map(([id, label, description]) => ({
      id,
      label,
      description,
      available: id !== 'external_image_search',
      modes: id === 'loomwell' ? ['off', 'read_only', 'read_write'] : null,
    })),
  )
  // Lists the caller's own tool servers only, whereas the spaces below are the same for everyone.
  signedIn.get('/agent-catalog/mcp-connectors', {}, ({ user }) =>
    data.toolServers
      .filter(({ user_id }) => user_id === user.id)
      .map(({ id, name, status }) => ({ id, label: name, status })),
  )
  signedIn.get('/agent-catalog/spaces', {}, () =>
    data.knowledge.spaces.map(({ id, name }) => ({ id, name })),
  )
}
