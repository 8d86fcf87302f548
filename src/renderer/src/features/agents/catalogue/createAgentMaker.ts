import type { Clock } from '@shared/time/clock'
import { createSaving } from '@renderer/kit/lib/createSaving'
import type {
  AgentCatalogClient,
  NewAgent,
} from '@renderer/services/loomwell/agents/agentCatalogClient'
import type { AgentCatalogItem } from '@renderer/services/loomwell/agents/agentRecords'
import { isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import {
  CHANGE_LIMIT_MS,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'
import { agentSelector } from './agentRecord'
import type { AgentList } from './createAgentList'

/**
 * Makes agents. They are sent without a key, so after a lost answer the next attempt looks first whether the agent
 * is there.
 */
export function createAgentMaker(
  clock: Clock,
  client: Pick<AgentCatalogClient, 'createAgent' | 'listAgents'>,
  { resource }: Pick<AgentList, 'resource'>,
) {
  const saving = createSaving(clock)
  /** The last agent that was asked for, and which ones there were before. */
  let unsettled: { readonly intent: string; readonly known: ReadonlySet<string> } | null = null

  return {
    /** The person has looked at the agents: whoever asks for the same again wants another one. */
    settle: () => void (unsettled = null),

    /** Returns the agent, or why there is none; an empty text when nobody needs to know. */
    async make(agent: NewAgent): Promise<AgentCatalogItem | string> {
      const intent = JSON.stringify(agent)
      if (unsettled?.intent !== intent) {
        const shown = resource.store.getState().data ?? []
        unsettled = { intent, known: new Set(shown.map(agentSelector)) }
      }
      const { known } = unsettled
      let made: AgentCatalogItem | undefined
      await saving.save(
        async () => {
          const { item, draft } = await client.createAgent(agent)
          made = { ...item, draft }
        },
        {
          limitMs: CHANGE_LIMIT_MS,
          isUnknown: isOutcomeUnknown,
          failure: wordDeploymentFailure,
          async hasArrived() {
            const agents = await client.listAgents()
            made = agents.find((each) => !known.has(agentSelector(each)) && isMadeAs(each, agent))
            return made !== undefined
          },
        },
      )
      if (!made) return saving.store.getState().error
      unsettled = null
      return made
    },
  }
}

const isMadeAs = ({ draft, ...item }: AgentCatalogItem, agent: NewAgent) => {
  const { name, instructions } = draft ?? item
  return name === agent.name && instructions === agent.instructions
}
