/*
 * Joins the agents, the choices of their form and all changes to them into one object for the
 * pages. Changes run through the shared `changes`, which keeps the saving state and words
 * failures; a successful answer goes straight into the list, without waiting for another reading.
 * The draft actions work on the same client, list and state. Reading begins with `start`, and the
 * function it returns ends it.
 */
import { latest } from '@shared/async/latest'
import { isRecord, recordOf } from '@shared/json/records'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { localValues, type StoredValues } from '@renderer/kit/lib/storedValues'
import {
  createAgentCatalogClient,
  type ExpectedAgent,
  type NewAgent,
} from '@renderer/services/loomwell/agents/agentCatalogClient'
import type {
  AgentCapabilityGroup,
  AgentCatalogItem,
  AgentMcpConnectorChoice,
  AgentModelChoice,
} from '@renderer/services/loomwell/agents/agentRecords'
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { createResource, type Resource } from '@renderer/services/reading/useResource'
import { agentSelector } from './agentRecord'
import { type CatalogueState, createCatalogueChanges } from './catalogueState'
import { type AgentList, createAgentList } from './createAgentList'
import { createAgentMaker } from './createAgentMaker'
import { createDraftActions, type DraftActions } from './createDraftActions'

type LifecycleAction = 'enable' | 'disable' | 'archive' | 'restore'

/** What the form of an agent offers. Each list may fail without the others. */
interface AgentChoices {
  readonly models: Resource<readonly AgentModelChoice[]>
  readonly capabilities: Resource<readonly AgentCapabilityGroup[]>
  readonly connectors: Resource<readonly AgentMcpConnectorChoice[]>
}

/**
 * The agents of a deployment, and everything that people change of them. Changes resolve with whether they took
 * effect, and never fail: the state says why.
 */
export interface AgentCatalogue extends DraftActions {
  readonly store: ReadableStore<CatalogueState>
  readonly agents: AgentList['resource']
  readonly choices: AgentChoices
  find(selector: string): AgentCatalogItem | undefined
  /** People have turned to something else than what the last change was about. */
  clearOutcome(): void
  start(): () => void
  /** Somebody else has changed a draft. */
  refreshSoon(): void
  /** Returns the selector of the new agent, which has a draft; null when it could not be made. */
  create(agent: NewAgent): Promise<string | null>
  /**
   * False also when no request went out: the agent isn't in the list, another change of it is
   * under way, or nothing is known that could be expected.
   */
  changeState(selector: string, action: LifecycleAction): Promise<boolean>
  remove(selector: string): Promise<boolean>
}

export function createAgentCatalogue(
  connection: Connection,
  values: StoredValues = localValues,
): AgentCatalogue {
  const client = createAgentCatalogClient(connection.transport)
  const list = createAgentList(connection, client)
  const listOf = <Choice>(load: () => Promise<readonly Choice[]>) =>
    createResource<readonly Choice[]>(connection, { load })
  const choices: AgentChoices = {
    models: listOf(client.listAgentModels),
    capabilities: listOf(client.listAgentCapabilityGroups),
    connectors: listOf(client.listAgentMcpConnectors),
  }
  // With `refresh`, the agents are read again after a conflict and before people see the error, so
  // a second press goes out with current versions.
  const changes = createCatalogueChanges(connection, list.resource.refresh)
  const { attempt, store, tell } = changes
  const maker = createAgentMaker(connection.clock, client, list)
  // `follow` is held back from the object returned below; only `start` calls it.
  const { follow, ...drafts } = createDraftActions({
    ...changes,
    connection,
    client,
    list,
    values,
  })
  const visits = latest()

  /** Only a draft that was checked can be committed from its form as it is. */
  async function check(selector: string) {
    // Goes to the client directly and not through `attempt`: people haven't asked for this check,
    // so it shows neither saving nor an error.
    try {
      const { draft } = await client.validateAgentDraft(selector)
      // The draft may have changed during the check. An answer about version 1 is dropped when the
      // list already has version 2, or no longer has the agent.
      const isNewest = list.find(selector)?.draft?.draft_version === draft.draft_version
      if (isNewest) list.amend(selector, { draft })
    } catch {
      // It is checked with the next change.
    }
  }

  /** One at a time for each agent. */
  async function changeAgent(
    selector: string,
    act: (agent: AgentCatalogItem) => Promise<boolean>,
  ): Promise<boolean> {
    const agent = list.find(selector)
    const { changing } = store.getState()
    if (!agent || changing.has(selector)) return false
    // A new set each time, since the one in the state is read-only and shared with whoever has
    // read it.
    store.setState({ changing: new Set([...changing, selector]) })
    try {
      return await act(agent)
    } finally {
      // Starts from the present state, not from `changing` above: if B began while A was at work,
      // the end of A has to leave B in the set.
      const left = new Set(store.getState().changing)
      left.delete(selector)
      store.setState({ changing: left })
    }
  }

  return {
    ...drafts,
    store,
    agents: list.resource,
    choices,
    find: list.find,
    clearOutcome() {
      changes.clearOutcome()
      // Ends the maker's hold on an attempt with unknown outcome, so that asking for the same
      // agent again makes another one.
      maker.settle()
    },
    refreshSoon: list.refreshSoon,

    start() {
      changes.setShown(true)
      const resources = [list.resource, ...Object.values(choices)]
      const stops = resources.map((resource) => resource.start())
      follow(visits(connection.session.signal))
      return () => {
        // From here on outcomes also appear as toasts, because changes under way go on after the
        // page has closed.
        changes.setShown(false)
        visits.abort()
        stops.forEach((stop) => stop())
      }
    },

    async create(agent) {
      // Uses `whileSaving` because the maker words its failures itself; `attempt` would word them
      // a second time.
      const made = await changes.whileSaving(() => maker.make(agent))
      // A string in place of an agent is the failure in words. The list is read again in that
      // case, as the agent may exist although its answer was lost.
      if (typeof made === 'string') {
        if (made) tell({ error: made })
        list.refreshSoon()
        return null
      }
      list.put(made)
      // Not awaited: the selector is returned at once, and the result of the check reaches the
      // list later. `check` catches its own failures, so none is left unhandled.
      void check(agentSelector(made))
      tell({ notice: 'Agent draft created. Commit it when the draft is ready.' })
      return agentSelector(made)
    },

    changeState: (selector, action) =>
      changeAgent(selector, async (agent) => {
        const expected = expectationOf(agent, action)
        if (!expected) return false
        const subject = action === 'archive' ? 'Archive' : 'Lifecycle'
        // The action picks the client's method by name, 'archive' giving `archiveAgent`, so the
        // methods and `LifecycleAction` have to be renamed together.
        const changed = await attempt(() => client[`${action}Agent`](selector, expected), {
          conflict: `${subject} conflict: reload the agent and try again.`,
        })
        if (!changed) return false
        // The answer replaces the listed agent, so the next change expects the new version.
        list.put(changed)
        if (action === 'archive') tell({ notice: 'Agent archived.' })
        if (action === 'restore') tell({ notice: 'Agent restored.' })
        return true
      }),

    remove: (selector) =>
      changeAgent(selector, async ({ definition_id, key, lock_version, content_hash }) => {
        // A stored agent is identified by its version, and one without a definition by the hash of
        // its content.
        const expected = definition_id
          ? { expected_definition_version: lock_version ?? 0 }
          : { expected_effective_hash: content_hash ?? '' }
        // With neither of them there is nothing to compare, and no request goes out.
        if (!definition_id && !content_hash) return false
        // Returns true because `attempt` uses null for a failure; a deletion has no answer of its
        // own to tell the two apart.
        const remove = async () => {
          await client.deleteAgent(definition_id ?? key ?? '', expected)
          return true
        }
        const isDone = await attempt(remove, {
          conflict:
            'Delete conflict: this Agent changed elsewhere. Reload the catalog and try again.',
          failure: wordActiveRuns,
        })
        if (!isDone) return false
        list.remove(selector)
        tell({
          notice: 'Agent deleted. Its completed Run history remains available by name and UUID.',
        })
        return true
      }),
  }
}

/** Null for an agent of which nothing is known that could be expected. */
function expectationOf(agent: AgentCatalogItem, action: LifecycleAction): ExpectedAgent | null {
  const { content_hash, definition_id, lock_version } = agent
  // A restore expects a version even without a definition id, then 0 if there is no lock version.
  // The other actions on such an agent need its hash.
  if (definition_id !== null || action === 'restore')
    return { expected_definition_version: lock_version ?? 0 }
  return content_hash ? { base_effective_hash: content_hash } : null
}

function wordActiveRuns(failure: unknown): string | undefined {
  // Undefined leaves the words to `attempt`. It asks here before it uses the conflict text, so
  // active runs are named even when the failure also counts as a conflict.
  if (!(failure instanceof LoomwellHttpError) || failure.code !== 'active_runs') return undefined
  const { runs } = recordOf(failure.detail)
  // The detail comes from the deployment in no certain shape: anything but an array counts as no
  // runs, and entries without id or status are skipped. If none is left, the sentence ends with a
  // full stop instead of a list.
  const named = (Array.isArray(runs) ? runs : [])
    .filter(isRecord)
    .flatMap(({ id, status }) => (id && status ? [`${id} (${status})`] : []))
  const list = named.length > 0 ? `: ${named.join(', ')}` : '.'
  return `This Agent cannot be deleted while Runs are active. Stop or wait for them to finish first${list}`
}
