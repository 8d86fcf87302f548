import { untilAborted } from '@shared/async/untilAborted'
import type { AgentCatalogClient } from '@renderer/services/loomwell/agents/agentCatalogClient'
import type { AgentCatalogItem } from '@renderer/services/loomwell/agents/agentRecords'
import type { Connection } from '@renderer/services/session/connection'
import { createResource, type Resource } from '@renderer/services/reading/useResource'
import { agentSelector } from './agentRecord'

export interface AgentList {
  readonly resource: Resource<readonly AgentCatalogItem[]>
  find(selector: string): AgentCatalogItem | undefined
  /** Shows what a change has answered, and reads the list again: a read under way may be older. */
  put(agent: AgentCatalogItem): void
  /** Of an agent that is still listed. */
  amend(selector: string, change: Partial<AgentCatalogItem>): void
  remove(selector: string): void
  /** However often it is called, one read is under way and one follows. */
  refreshSoon(): void
}

export function createAgentList(connection: Connection, client: AgentCatalogClient): AgentList {
  const resource = createResource<readonly AgentCatalogItem[]>(connection, {
    // The next read must not wait for an answer that nobody wants any more.
    load: (signal) => untilAborted(client.listAgents(), signal),
    remembered: 'agents',
  })
  let isReading = false
  let isOutdated = false

  const agents = () => resource.store.getState().data ?? []
  const find = (selector: string) => agents().find((agent) => agentSelector(agent) === selector)

  function refreshSoon() {
    isOutdated = true
    if (!isReading) void readWhileOutdated()
  }
  async function readWhileOutdated() {
    isReading = true
    while (isOutdated) {
      isOutdated = false
      await resource.refresh()
    }
    isReading = false
  }
  function show(next: readonly AgentCatalogItem[]) {
    resource.replace(next)
    refreshSoon()
  }

  return {
    resource,
    find,
    refreshSoon,
    put(agent) {
      const selector = agentSelector(agent)
      const isKnown = find(selector) !== undefined
      const replaced = agents().map((each) => (agentSelector(each) === selector ? agent : each))
      show(isKnown ? replaced : [agent, ...replaced])
    },
    amend(selector, change) {
      const agent = find(selector)
      if (agent) this.put({ ...agent, ...change })
    },
    remove: (selector) => show(agents().filter((agent) => agentSelector(agent) !== selector)),
  }
}
