/*
 * Lists, creates, deletes, resets and switches the agents held in one shared array. Routes for a
 * single agent find it by selector, and those that change it call requireUnchanged before writing,
 * so that a caller with an outdated view gets a conflict. Creating an agent or resetting it to its
 * seed only prepares a draft, which has to be committed through the draft routes. Lifecycle
 * actions work on the agent directly and raise its version.
 */
import { z } from 'zod'
import {
  agentSeeds,
  createAgent,
  createDraft,
  defaultCapabilities,
  modelPolicy,
  selectorOf,
  storeDefinition,
  thinkingPolicy,
} from '../../data/agents.ts'
import { isFinished } from '../../data/runs.ts'
import { conflict, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { findAgent, requireDraftVersion, requireUnchanged } from './lookup.ts'

const newAgent = z.strictObject({
  name: z.string().min(1),
  description: z.string().optional(),
  instructions: z.string(),
  model_policy: modelPolicy,
  thinking_policy: thinkingPolicy,
})

/**
 * Zero is allowed because requireUnchanged counts an agent without a lock_version as version 0.
 */
const expected_definition_version = z.int().nonnegative()
const expectation = z.union([
  z.strictObject({ expected_definition_version }),
  z.strictObject({ base_effective_hash: z.string() }),
])

/** The agents that people can start, and what becomes of them. */
export function agentRoutes({ signedIn }: Routes, { data }: World) {
  const { agents } = data
  const agentOf = (selector: string) => findAgent(agents, selector)

  signedIn.get('/agents', {}, () => ({ items: agents }))
  signedIn.post('/agents', { body: newAgent }, ({ body }) => {
    // The body is spread last, so a description that was sent replaces the empty one, while a
    // missing one leaves it.
    const content = {
      description: '',
      capabilities: defaultCapabilities,
      mcp_connector_ids: [],
      ...body,
    }
    // A new agent cannot be launched yet; committing its draft sets launchable to true.
    const agent = { ...createAgent(content, null), launchable: false }
    agent.draft = createDraft(agent, 'create')
    agents.unshift(agent)
    return { item: agent, draft: agent.draft }
  })

  signedIn.get('/agents/:selector', {}, ({ param }) => agentOf(param('selector')))
  const deletion = z.union([
    z.strictObject({ expected_definition_version }),
    z.strictObject({ expected_effective_hash: z.string() }),
  ])
  signedIn.delete('/agents/:selector', { body: deletion }, ({ body, param }) => {
    const agent = agentOf(param('selector'))
    requireUnchanged(agent, body)
    // Runs refer to their agent by selector, so deletion is refused while an unfinished run
    // carries this one. The conflict lists those runs for the caller.
    const active = data.runs.runs.filter(
      (run) => run.agent_selector === selectorOf(agent) && !isFinished(run.status),
    )
    if (active.length > 0) {
      throw conflict('This agent is at work', { code: 'active_runs', details: { runs: active } })
    }
    // The array is changed in place because the other routes hold the same reference; assigning a
    // filtered copy would leave them with the old list.
    agents.splice(agents.indexOf(agent), 1)
    return { definition_id: agent.definition_id }
  })

  const reset = z.union([
    z.strictObject({ expected_definition_version, expected_draft_version: z.int().optional() }),
    z.strictObject({ base_effective_hash: z.string() }),
  ])
  signedIn.post('/agents/:selector/reset-to-seed', { body: reset }, ({ body, param }) => {
    const agent = agentOf(param('selector'))
    // An agent without a key has no seed to return to, and this is reported before any version
    // conflict.
    const seed = agent.key ? agentSeeds[agent.key] : undefined
    if (!seed) throw notFound('This agent did not come with the deployment')
    requireUnchanged(agent, body)
    // Only the variant with a definition version can name a draft version. A caller who sends a
    // hash replaces the present draft without that check.
    if (agent.draft && 'expected_draft_version' in body) {
      requireDraftVersion(agent.draft, body.expected_draft_version)
    }
    agent.draft = createDraft(agent, 'seed_reset', seed)
    return agent.draft
  })
  // Archiving also disables the agent and drops its draft. Restoring lifts only the archived flag,
  // so the agent stays disabled until enable is called.
  const lifecycle = {
    enable: { enabled: true },
    disable: { enabled: false },
    archive: { archived: true, enabled: false, draft: null },
    restore: { archived: false },
  }
  for (const [action, change] of Object.entries(lifecycle)) {
    signedIn.post(`/agents/:selector/${action}`, { body: expectation }, ({ body, param }) => {
      const agent = agentOf(param('selector'))
      requireUnchanged(agent, body)
      // The version goes up although the content stays the same. If the stored version is 3, the
      // agent moves to 4, and a second request that still expects 3 gets a conflict.
      const lock_version = storeDefinition(agent).lock_version + 1
      Object.assign(agent, change, { lock_version })
      // Its content is the same, so a draft of it can still be committed.
      if (agent.draft) agent.draft.definition_version = lock_version
      return agent
    })
  }
}
