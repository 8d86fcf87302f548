import type { AgentCatalogItem, AgentDraft } from '@renderer/services/loomwell/agents/agentRecords'
import { DEFAULT_CAPABILITIES } from '@renderer/services/loomwell/agents/capabilities'

/** By what the deployment and all pages address an agent. */
export const agentSelector = ({
  key,
  definition_id,
}: Pick<AgentCatalogItem, 'key' | 'definition_id'>): string => key ?? definition_id ?? ''

/** Names a draft as it is now. A later draft of the same agent may have the same version. */
export const draftMark = ({ id, draft_version }: AgentDraft): string => `${id}:${draft_version}`

/** Whether the deployment has stored the draft. */
export const isStoredDraft = ({ definition_id }: AgentDraft): boolean => definition_id !== ''

/** The committed version from which the next change starts. */
export const definitionVersion = ({ draft, lock_version }: AgentCatalogItem): number =>
  draft?.definition_version ?? lock_version ?? 0

/** What people edit of an agent that came with the deployment and that nobody has changed yet. */
const unstoredDraft = (agent: AgentCatalogItem): AgentDraft => ({
  id: `virtual-${agentSelector(agent)}`,
  definition_id: '',
  draft_kind: 'seed_reset',
  base_revision_id: null,
  name: agent.name,
  description: agent.description ?? '',
  instructions: agent.instructions ?? '',
  model_policy: agent.model_policy ?? { mode: 'inherit_default' },
  thinking_policy: agent.thinking_policy ?? { mode: 'inherit' },
  capabilities: agent.capabilities ?? DEFAULT_CAPABILITIES,
  mcp_connector_ids: agent.mcp_connector_ids,
  schema_version: agent.schema_version ?? 1,
  content_hash: agent.content_hash ?? '',
  seed_key: agent.key,
  seed_version: agent.seed_version,
  seed_hash: agent.seed_hash,
  validation_status: 'pending',
  validation_errors: [],
  version: 0,
  draft_version: 0,
  definition_version: null,
})

/** Null for an agent that has to get a draft from the deployment first. */
export const openDraftOf = (agent: AgentCatalogItem): AgentDraft | null =>
  agent.draft ?? (agent.definition_id === null ? unstoredDraft(agent) : null)
