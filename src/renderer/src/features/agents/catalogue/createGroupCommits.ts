import { withTimeLimit } from '@shared/async/timeLimit'
import { CHANGE_LIMIT_MS } from '@renderer/services/saving/useDeploymentSaving'
import { type Checked, having, listOf, text, wholeNumber } from '@shared/json/checks'
import { uniqueId } from '@shared/ids/uniqueId'
import type { Session } from '@shared/session'
import { type Clock, sleep } from '@shared/time/clock'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import type { AgentCatalogClient } from '@renderer/services/loomwell/agents/agentCatalogClient'
import type {
  AgentCatalogItem,
  AgentCommitGroup,
  AgentDraft,
} from '@renderer/services/loomwell/agents/agentRecords'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { isNotFound, isRefusal } from '@renderer/services/loomwell/transport'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { agentSelector, definitionVersion, draftMark } from './agentRecord'

export type AgentWithDraft = AgentCatalogItem & { draft: AgentDraft }

const POLL_MS = 250

const isStoredRequest = having({
  request: having({
    builder_chat_id: text,
    idempotency_key: text,
    members: listOf(
      having({
        selector: text,
        expected_draft_version: wholeNumber(),
        expected_definition_version: wholeNumber(),
        idempotency_key: text,
      }),
    ),
  }),
  /** What is committed, in the order of the members: their versions alone would fit later drafts, too. */
  drafts: listOf(text),
})
type StoredRequest = Checked<typeof isStoredRequest>

interface GroupCommits {
  /** Sends the drafts and waits for their end. Null when the deployment no longer knows the group. */
  commit(
    agents: readonly AgentWithDraft[],
    builderChatId: string,
    signal: AbortSignal,
  ): Promise<AgentCommitGroup | null>
  /** Whether a group was at work when the program ended. */
  isUnderWay(): boolean
  /** Waits for the end of that group. */
  resume(signal: AbortSignal): Promise<AgentCommitGroup | null>
}

/**
 * Commits several drafts at once. What was sent is kept in the browser until the deployment has taken it, and the
 * group until it is over, so that a restart neither loses nor repeats a commit.
 */
export function createGroupCommits(
  { client, clock, session }: { client: AgentCatalogClient; clock: Clock; session: Session },
  values: StoredValues,
): GroupCommits {
  const groupKey = `loomwell-agent-commit-group:${sessionScopeKey(session)}`
  const requestKey = `loomwell-agent-commit-group-request:${sessionScopeKey(session)}`

  function storedRequest(): StoredRequest | null {
    const stored = values.readJson(requestKey)
    return isStoredRequest(stored) ? stored : null
  }

  /** The stored request if it asks for the same; otherwise a new one, with the keys of unchanged drafts. */
  function requestFor(agents: readonly AgentWithDraft[], builder_chat_id: string): StoredRequest {
    const before = storedRequest()
    const drafts = agents.map(({ draft }) => draftMark(draft))
    const members = agents.map((agent, index) => {
      const selector = agentSelector(agent)
      const { draft_version } = agent.draft
      const known = before?.request.members[before.drafts.indexOf(drafts[index] ?? '')]
      return {
        selector,
        expected_draft_version: draft_version,
        expected_definition_version: definitionVersion(agent),
        idempotency_key: known?.idempotency_key ?? keyOf(`group-${selector}`, draft_version),
      }
    })
    const isSame =
      before?.request.builder_chat_id === builder_chat_id &&
      hasSameContent(before.drafts, drafts) &&
      hasSameContent(before.request.members, members)
    if (isSame) return before
    const idempotency_key = keyOf('group', agents[0]?.draft.draft_version ?? 0)
    return { request: { builder_chat_id, idempotency_key, members }, drafts }
  }

  async function create(stored: StoredRequest): Promise<string> {
    values.writeJson(requestKey, stored)
    try {
      const { group_id } = await withTimeLimit(
        clock,
        CHANGE_LIMIT_MS,
        () => client.createAgentCommitGroup(stored.request),
        session.signal,
      )
      values.writeText(groupKey, group_id)
      values.remove(requestKey)
      return group_id
    } catch (failure) {
      if (isRefusal(failure)) values.remove(requestKey)
      throw failure
    }
  }

  async function follow(groupId: string, signal: AbortSignal): Promise<AgentCommitGroup | null> {
    for (;;) {
      try {
        const read = () =>
          withTimeLimit(clock, CHANGE_LIMIT_MS, () => client.getAgentCommitGroup(groupId), signal)
        const group = await readUntilAnswered(read, signal, clock)
        if (group.state === 'succeeded' || group.state === 'failed') {
          values.remove(groupKey)
          return group
        }
      } catch (failure) {
        if (!isNotFound(failure)) throw failure
        values.remove(groupKey)
        return null
      }
      await sleep(clock, POLL_MS, signal)
    }
  }

  return {
    commit: async (agents, builderChatId, signal) =>
      follow(await create(requestFor(agents, builderChatId)), signal),
    isUnderWay: () => values.readText(groupKey) !== null,
    async resume(signal) {
      const groupId = values.readText(groupKey)
      return groupId ? follow(groupId, signal) : null
    },
  }
}

/** Says in the deployment's records what the key was made for. */
export const keyOf = (name: string, draftVersion: number, id = uniqueId()): string =>
  `agent-commit-${name}-${draftVersion}-${id}`
