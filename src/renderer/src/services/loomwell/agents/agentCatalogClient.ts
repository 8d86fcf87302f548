import { anything, flag, having, listOf, nullable } from '@shared/json/checks'
import { admit, admitRows, withReadableRows } from '../invalidAnswer'
import { askOf, commandsOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import {
  isAgent,
  isAgentDraft,
  isCapabilityGroup,
  isCommitGroup,
  isConnectorChoice,
  isModelChoice,
  type AgentCapabilities,
  type AgentModelPolicy,
  type AgentThinkingPolicy,
} from './agentRecords'

export interface NewAgent {
  name: string
  /** Absent when empty. */
  description?: string
  instructions: string
  model_policy: AgentModelPolicy
  thinking_policy: AgentThinkingPolicy
}

export interface AgentDraftFields extends NewAgent {
  capabilities: AgentCapabilities
  mcp_connector_ids: readonly string[]
}

/** The committed version that the person saw, or the content's hash where nothing is stored yet. */
export type ExpectedAgent =
  | { expected_definition_version: number }
  | { base_effective_hash: string }

/** The same key commits once, however often it is sent. */
interface DraftCommit {
  expected_draft_version: number
  expected_definition_version: number
  idempotency_key: string
}

export interface AgentCommitGroupRequest {
  /** The builder chat in which the drafts were made. */
  builder_chat_id: string
  idempotency_key: string
  members: readonly (DraftCommit & { selector: string })[]
}

const hasItems = having({ items: listOf(isAgent) })
const hasItem = having({ item: isAgent })
const hasDraft = having({ draft: isAgentDraft })
const isCreated = having({ item: isAgent, draft: isAgentDraft })
const isValidated = having({ valid: flag, draft: isAgentDraft })
const isDiscarded = having({}, { item: nullable(isAgent) })
const hasModels = having({ models: listOf(isModelChoice) })

export type AgentCatalogClient = ReturnType<typeof createAgentCatalogClient>

/**
 * The agents of a deployment. A selector is an agent's key, or its definition id when it has none. What
 * somebody else changed meanwhile is refused with HTTP status 409.
 */
export function createAgentCatalogClient(transport: LoomwellTransport) {
  const ask = commandsOf(askOf(transport), 'loomwell_agent_')
  const changeState =
    (action: 'enable' | 'disable' | 'archive' | 'restore') =>
    async (selector: string, body: ExpectedAgent) =>
      admit(await ask(action, { selector, body }), isAgent)

  return {
    listAgents: async () =>
      admit(withReadableRows(await ask('catalog_list'), { items: isAgent }), hasItems).items,
    createAgent: async (body: NewAgent) => admit(await ask('catalog_create', { body }), isCreated),

    createAgentDraft: async (selector: string, body: { expected_definition_version: number }) =>
      admit(await ask('draft_create', { selector, body }), isAgentDraft),
    getAgentDraft: async (selector: string) =>
      admit(await ask('draft_get', { selector }), isAgentDraft),
    updateAgentDraft: async (
      selector: string,
      body: AgentDraftFields &
        ({ expected_draft_version: number } | { base_effective_hash: string }),
    ) => admit(await ask('draft_update', { selector, body }), hasDraft).draft,
    validateAgentDraft: async (selector: string) =>
      admit(await ask('draft_validate', { selector }), isValidated),
    commitAgentDraft: async (selector: string, body: DraftCommit & { builder_chat_id: string }) =>
      admit(await ask('draft_commit', { selector, body }), hasItem).item,
    /** Returns the agent when the deployment still has it. */
    discardAgentDraft: async (selector: string, body: { expected_draft_version: number }) =>
      admit((await ask('draft_discard', { selector, body })) ?? {}, isDiscarded).item ?? null,

    createAgentCommitGroup: async (body: AgentCommitGroupRequest) =>
      admit(await ask('commit_group_create', { body }), isCommitGroup),
    getAgentCommitGroup: async (groupId: string) =>
      admit(await ask('commit_group_get', { groupId }), isCommitGroup),

    /** Returns a draft with the content that the agent came with. */
    resetAgentToSeed: async (
      selector: string,
      body: ExpectedAgent & { expected_draft_version?: number },
    ) => admit(await ask('reset', { selector, body }), isAgentDraft),
    enableAgent: changeState('enable'),
    disableAgent: changeState('disable'),
    archiveAgent: changeState('archive'),
    restoreAgent: changeState('restore'),
    /** Fails with the code `active_runs`, and those runs as its detail, while the agent is at work. */
    deleteAgent: (
      selector: string,
      body: { expected_definition_version: number } | { expected_effective_hash: string },
    ) => ask('delete', { selector, body }),

    // What the editor of an agent offers to choose from.
    listAgentModels: async () =>
      admit(withReadableRows(await ask('choices_models'), { models: isModelChoice }), hasModels)
        .models,
    listAgentCapabilityGroups: async () =>
      admitRows(await ask('choices_capabilities'), isCapabilityGroup),
    listAgentMcpConnectors: async () => admitRows(await ask('choices_mcp'), isConnectorChoice),
    listAgentSpaces: async () => admitRows(await ask('choices_spaces'), anything),
  }
}
