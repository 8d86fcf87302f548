import {
  anything,
  flag,
  having,
  listOf,
  nullable,
  text,
  wholeNumber,
  type Checked,
} from '@shared/json/checks'

export const isModelPolicy = having(
  {
    /** "inherit_default" or "pinned", which names the two others. */
    mode: text,
  },
  { provider: nullable(text), model: nullable(text) },
)
export type AgentModelPolicy = Checked<typeof isModelPolicy>

export const isThinkingPolicy = having(
  {
    /** "inherit" or "pinned", which names the level. */
    mode: text,
  },
  { level: nullable(text) },
)
export type AgentThinkingPolicy = Checked<typeof isThinkingPolicy>

export const isCapabilities = having(
  {},
  {
    /** Access to the Spaces of the person who starts the agent: "off", "read_only" or "read_write". */
    loomwell: text,
    history: flag,
    web_search: flag,
    max_web_searches: wholeNumber(),
    external_image_search: flag,
    google: flag,
    microsoft: flag,
    pdf: flag,
    notifications: flag,
    schedules: flag,
    analysis: flag,
  },
)
/** What an agent may use. */
export type AgentCapabilities = Checked<typeof isCapabilities>

/** What people write of an agent. */
const content = {
  name: text,
  instructions: text,
  model_policy: isModelPolicy,
  thinking_policy: isThinkingPolicy,
  mcp_connector_ids: listOf(text),
}
const versions = {
  description: nullable(text),
  capabilities: nullable(isCapabilities),
  /** Changes whenever the content does. */
  content_hash: nullable(text),
  // A draft takes these over unread.
  schema_version: anything,
  seed_version: anything,
  seed_hash: anything,
}

export const isAgentDraft = having(
  {
    ...content,
    id: text,
    definition_id: text,
    /** Rises with every change; each one names the version that it expects. */
    draft_version: wholeNumber(),
  },
  {
    ...versions,
    draft_kind: text,
    base_revision_id: nullable(text),
    seed_key: nullable(text),
    /** "pending", "valid" or "invalid". */
    validation_status: text,
    validation_errors: nullable(
      listOf(having({ message: text }, { code: nullable(text), field: nullable(text) })),
    ),
    version: nullable(wholeNumber()),
    /** The committed version that it starts from. */
    definition_version: nullable(wholeNumber()),
  },
)
/** Changes of an agent that are not committed yet. */
export type AgentDraft = Checked<typeof isAgentDraft>

export const isAgent = having(
  {
    name: text,
    mcp_connector_ids: listOf(text),
    /** Null for one of those that nobody has changed. */
    definition_id: nullable(text),
  },
  {
    ...versions,
    /** Names an agent that came with the deployment. */
    key: nullable(text),
    // An agent that nobody has changed may leave these to the deployment.
    instructions: nullable(text),
    model_policy: nullable(isModelPolicy),
    thinking_policy: nullable(isThinkingPolicy),
    enabled: flag,
    archived: flag,
    launchable: flag,
    /** Rises with every commit; each change names the one that it expects. */
    lock_version: nullable(wholeNumber()),
    draft: nullable(isAgentDraft),
  },
)
export type AgentCatalogItem = Checked<typeof isAgent>

export const isCommitGroup = having({
  group_id: text,
  /** Over when "succeeded" or "failed". */
  state: text,
  members: listOf(
    having(
      {
        selector: text,
        /** "failed" and "blocked" leave the draft as it is. */
        state: text,
      },
      { code: nullable(text) },
    ),
  ),
})
/** Drafts that are committed together. */
export type AgentCommitGroup = Checked<typeof isCommitGroup>

export const isModelChoice = having(
  { provider_label: text, model_id: text, display_name: text },
  { available: flag, supported_thinking_levels: nullable(listOf(text)) },
)
export type AgentModelChoice = Checked<typeof isModelChoice>

export const isCapabilityGroup = having(
  { id: text, label: text },
  {
    description: nullable(text),
    available: flag,
    /** How far it can be allowed, when that is more than yes or no. */
    modes: nullable(listOf(text)),
  },
)
export type AgentCapabilityGroup = Checked<typeof isCapabilityGroup>

export const isConnectorChoice = having({ id: text, label: text }, { status: nullable(text) })
export type AgentMcpConnectorChoice = Checked<typeof isConnectorChoice>
