import { createAgentCatalogClient } from '@renderer/services/loomwell/agents/agentCatalogClient'
import type { AgentCatalogItem } from '@renderer/services/loomwell/agents/agentRecords'
import { createSpacesClient } from '@renderer/services/loomwell/knowledge/spaces'
import { formatLoomwellError, type LoomwellTransport } from '@renderer/services/loomwell/transport'
import { NO_TOOL_CHOICES, readToolChoices } from '@renderer/services/loomwell/workflows/toolChoices'
import { useConnection } from '@renderer/services/session/connection'
import { useWorkflowReviews } from '@renderer/services/session/workflowCapabilities'
import { useResource } from '@renderer/services/reading/useResource'
import { type SpaceReference, spaceReferences } from './spaces/stepSpaces'
import type { ToolOffer } from './tools/toolRows'

/** What the form of a step offers. Each list comes by itself, and the form works without those that are missing. */
export interface StepChoices {
  /** Null while nobody knows them, as `spaces`. */
  profiles: readonly AgentCatalogItem[] | null
  spaces: readonly SpaceReference[] | null
  tools: ToolOffer
  /** Whether a person can be asked for words, and not only for a decision; null while nobody knows. */
  takesResponses: boolean | null
  isLoading: boolean
  /** Why some of it is missing; empty while all is well. */
  error: string
  retry(): void
  toolError: string
  retryTools(): void
}

export function useStepChoices(): StepChoices {
  const connection = useConnection()
  const transport = connection?.transport
  const read = <Data>(load: (from: LoomwellTransport, signal: AbortSignal) => Promise<Data>) =>
    transport ? (signal: AbortSignal) => load(transport, signal) : null

  const profiles = useResource(read((from) => createAgentCatalogClient(from).listAgents()))
  const groups = useResource(
    read((from) => createAgentCatalogClient(from).listAgentCapabilityGroups()),
  )
  const spaces = useResource(
    read(async (from) => spaceReferences(await createSpacesClient(from).getKnowledgeFolders())),
  )
  const tools = useResource(read(readToolChoices))
  const takesResponses = useWorkflowReviews()

  const lists = [profiles, groups, spaces]
  const failed = lists.filter(({ error }) => error !== null)
  const [first] = failed
  return {
    profiles: profiles.data,
    spaces: spaces.data,
    tools: {
      status: tools.data ? 'known' : tools.error ? 'failed' : 'loading',
      choices: tools.data ?? NO_TOOL_CHOICES,
      groups: groups.data,
    },
    takesResponses,
    isLoading: lists.some(({ loading }) => loading),
    error: first ? formatLoomwellError(first.error) : '',
    retry: () => failed.forEach(({ refresh }) => void refresh()),
    toolError: tools.error ? formatLoomwellError(tools.error) : '',
    retryTools: () => void tools.refresh(),
  }
}
