/*
 * Describes agents, their drafts and the seeds they start from, with the functions that create,
 * revise and check them. An agent and its draft hold the same kind of content, and a hash over
 * just that content tells whether two of them agree. Editing goes through reviseDraft, which opens
 * a draft when there is none, applies the change, renews the hash and validates. The functions
 * alter the objects they are given, and moving a draft's content back into its agent is left to
 * the caller.
 */
import { z } from 'zod'
import { newId, stableId } from '../ids.ts'
import { sha256 } from '../sha256.ts'

/**
 * Strict objects refuse unknown keys, so inherit_default together with a provider is an error
 * rather than a silently ignored setting.
 */
export const modelPolicy = z.discriminatedUnion('mode', [
  z.strictObject({ mode: z.literal('inherit_default') }),
  z.strictObject({ mode: z.literal('pinned'), provider: z.string(), model: z.string() }),
])
export const thinkingPolicy = z.discriminatedUnion('mode', [
  z.strictObject({ mode: z.literal('inherit') }),
  z.strictObject({
    mode: z.literal('pinned'),
    level: z.enum(['none', 'low', 'medium', 'high', 'xhigh']),
  }),
])
/**
 * Every field is required, and max_web_searches must lie between 1 and 20 even while web_search is
 * off.
 */
export const capabilities = z.strictObject({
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
type Capabilities = z.output<typeof capabilities>

/** What people edit of an agent. */
export interface AgentContent {
  name: string
  description: string
  instructions: string
  model_policy: z.output<typeof modelPolicy>
  thinking_policy: z.output<typeof thinkingPolicy>
  capabilities: Capabilities
  mcp_connector_ids: string[]
}

interface AgentIdentity extends AgentContent {
  schema_version: 1
  /** Changes whenever the content does. */
  content_hash: string
  /**
   * Both seed fields are null for an agent that has no entry among the seeds.
   */
  seed_version: number | null
  seed_hash: string | null
}

export interface AgentDraft extends AgentIdentity {
  id: string
  definition_id: string
  draft_kind: 'create' | 'edit' | 'seed_reset'
  base_revision_id: string | null
  seed_key: string | null
  validation_status: 'pending' | 'valid' | 'invalid'
  validation_errors: { code: string; field: string; message: string }[]
  version: number
  draft_version: number
  /**
   * The lock_version the agent had when the draft was begun, which shows whether the agent has
   * moved on since.
   */
  definition_version: number
}

export interface Agent extends AgentIdentity {
  /** Names an agent that came with the deployment. */
  key: string | null
  /** Null for one that came with the deployment and that nobody has changed: nothing is stored of it. */
  definition_id: string | null
  enabled: boolean
  archived: boolean
  launchable: boolean
  /** Raised by every committed change; each change names the one it expects. Null while nothing is stored. */
  lock_version: number | null
  draft: AgentDraft | null
}

/**
 * Seeds spread this object, or use it as it is, and contentOf copies only the outer level. Replace
 * the capabilities of an agent as a whole; a write into them could reach other agents and the
 * defaults.
 */
export const defaultCapabilities: Capabilities = {
  loomwell: 'off',
  history: false,
  web_search: false,
  max_web_searches: 5,
  external_image_search: false,
  google: false,
  microsoft: false,
  pdf: false,
  notifications: false,
  schedules: false,
  analysis: false,
}

export const selectorOf = ({ key, definition_id }: Agent): string => key ?? definition_id ?? ''

/**
 * Picks the editable fields and leaves out ids, versions and state. The order of the keys is fixed
 * here because the hash is taken over JSON, where another order would give another hash. Nested
 * objects are shared with the source, not copied.
 */
export function contentOf(source: AgentContent): AgentContent {
  const { name, description, instructions, capabilities, mcp_connector_ids } = source
  const { model_policy, thinking_policy } = source
  return {
    name,
    description,
    instructions,
    model_policy,
    thinking_policy,
    capabilities,
    mcp_connector_ids,
  }
}

/**
 * Going through contentOf lets an agent, a draft and a seed be compared: equal content gives an
 * equal hash, whatever else they carry.
 */
const hashOf = (content: AgentContent): string => sha256(JSON.stringify(contentOf(content)))

/** Agents as they came with the deployment, to which they can be reset. */
export const agentSeeds: Record<string, AgentContent> = {
  researcher: {
    name: 'Researcher',
    description: 'Finds what the team already knows and says where it stands.',
    instructions:
      'Search the Spaces before you answer. Quote the passage that decides a question and name its document. When two documents disagree, say so and tell which is newer.',
    model_policy: { mode: 'inherit_default' },
    thinking_policy: { mode: 'inherit' },
    capabilities: { ...defaultCapabilities, loomwell: 'read_only', history: true },
    mcp_connector_ids: [],
  },
  editor: {
    name: 'Editor',
    description: 'Turns notes into documents that can be sent to a reseller.',
    instructions:
      'Keep the facts and the order of the notes. Short sentences, no superlatives, metric units. Ask before you change a price or a date.',
    model_policy: { mode: 'inherit_default' },
    thinking_policy: { mode: 'pinned', level: 'low' },
    capabilities: { ...defaultCapabilities, loomwell: 'read_write', pdf: true },
    mcp_connector_ids: [],
  },
  'market-scout': {
    name: 'Market scout',
    description: 'Watches what other lamp makers announce and what they charge.',
    instructions:
      'Compare like with like: light output, cable, warranty, price with tax. Give the source and its date for every figure.',
    model_policy: { mode: 'pinned', provider: 'Northlight AI', model: 'lumen-2-mini' },
    thinking_policy: { mode: 'inherit' },
    capabilities: { ...defaultCapabilities, web_search: true, max_web_searches: 8 },
    mcp_connector_ids: [],
  },
  translator: {
    name: 'Translator',
    description: 'Portuguese, German and Swedish, in the tone of the house.',
    instructions:
      'Translate the meaning, not the words. Keep names of lamps, measures and prices as they are.',
    model_policy: { mode: 'inherit_default' },
    thinking_policy: { mode: 'inherit' },
    capabilities: defaultCapabilities,
    mcp_connector_ids: [],
  },
}

/** The agents of which the deployment has stored nothing yet. */
export const unstoredAgents: readonly string[] = ['translator']

/** Gives an agent a definition of its own, with its first change. */
export function storeDefinition(agent: Agent): { definition_id: string; lock_version: number } {
  // Fills in only what is null, so repeated calls give the same result. The id comes from the same
  // text that createAgent uses, so a seeded agent gets the same definition id either way.
  const definition_id = (agent.definition_id ??= stableId(`agent ${agent.key}`))
  const lock_version = (agent.lock_version ??= 1)
  return { definition_id, lock_version }
}

export function createAgent(content: AgentContent, key: string | null): Agent {
  // A key without a seed is allowed and leaves the seed fields null. With a seed, seed_hash is
  // taken from the seed and content_hash from the content passed in, so the two differ as soon as
  // the content departs from the seed.
  const seed = key ? agentSeeds[key] : undefined
  return {
    ...contentOf(content),
    key,
    definition_id: key ? stableId(`agent ${key}`) : newId(),
    schema_version: 1,
    content_hash: hashOf(content),
    seed_version: seed ? 1 : null,
    seed_hash: seed ? hashOf(seed) : null,
    enabled: true,
    archived: false,
    launchable: true,
    lock_version: 1,
    draft: null,
  }
}

export function createDraft(
  agent: Agent,
  kind: AgentDraft['draft_kind'],
  content: AgentContent = agent,
): AgentDraft {
  // Beginning a draft already stores the definition: an agent with null in both fields leaves here
  // with an id and lock_version 1. The draft is returned but not attached to the agent, which is
  // up to the caller.
  const { definition_id, lock_version } = storeDefinition(agent)
  return {
    ...contentOf(content),
    id: newId(),
    definition_id,
    draft_kind: kind,
    base_revision_id: null,
    schema_version: 1,
    content_hash: hashOf(content),
    seed_key: agent.key,
    seed_version: agent.seed_version,
    seed_hash: agent.seed_hash,
    validation_status: 'pending',
    validation_errors: [],
    version: 1,
    draft_version: 1,
    definition_version: lock_version,
  }
}

/** Changes the draft of an agent, which gets one if it has none. */
export function reviseDraft(agent: Agent, change: Partial<AgentContent>): AgentDraft {
  // An existing draft is continued, whatever its kind. A new one starts at draft_version 1 and
  // therefore leaves this function at 2.
  const draft = (agent.draft ??= createDraft(agent, 'edit'))
  // Replaces whole fields: a change to capabilities must bring all of them. A key that is present
  // but undefined overwrites the value too.
  Object.assign(draft, change)
  // Must follow the assignment, or the hash would describe the content before the change.
  draft.content_hash = hashOf(draft)
  draft.draft_version += 1
  validateDraft(draft)
  return draft
}

/** Checks a draft as far as its own fields tell, and notes the outcome in it. */
export function validateDraft(draft: AgentDraft): boolean {
  // Collects every problem instead of stopping at the first: a name of blanks and empty
  // instructions give two errors.
  const errors: AgentDraft['validation_errors'] = []
  const { capabilities, instructions, name } = draft
  const refuse = (field: string, message: string) =>
    errors.push({ code: 'invalid_value', field, message })
  if (!name.trim()) refuse('name', 'An agent needs a name.')
  if (!instructions.trim()) refuse('instructions', 'Tell the agent what to do.')
  // Reading alone is enough to clash: read_only with web_search is refused just as read_write is.
  if (capabilities.loomwell !== 'off' && capabilities.web_search) {
    refuse('capabilities', 'Web search is not available together with the knowledge of the team.')
  }
  // Replaces the errors of the previous check, so a corrected draft becomes valid again.
  draft.validation_errors = errors
  draft.validation_status = errors.length > 0 ? 'invalid' : 'valid'
  return errors.length === 0
}
