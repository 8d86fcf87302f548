/*
 * Carries out what people do with agent drafts: begin, save, check, commit, discard and reset
 * them, one by one or in groups. An action looks its agent up in the shared list when it runs,
 * sends the version or hash found there so that the deployment can refuse an outdated change, and
 * writes the answer back into the list for the next action. Single changes mostly go through
 * `attempt` and report with `tell`, while a group is sent and polled by the group commits. The
 * marks in `failedDrafts` tie a failure to the draft it happened to. `follow` must be called on a
 * new visit, so that waiting ends with that visit.
 */
import { counted } from '@shared/text/counted'
import { withTimeLimit } from '@shared/async/timeLimit'
import { CHANGE_LIMIT_MS } from '@renderer/services/saving/useDeploymentSaving'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import { intentKeysOf } from '@renderer/services/saving/intentKeys'
import type {
  AgentCatalogClient,
  AgentDraftFields,
} from '@renderer/services/loomwell/agents/agentCatalogClient'
import type {
  AgentCatalogItem,
  AgentCommitGroup,
} from '@renderer/services/loomwell/agents/agentRecords'
import { isConflict, isNotFound } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { wordDeploymentFailure } from '@renderer/services/saving/useDeploymentSaving'
import {
  agentSelector,
  definitionVersion,
  draftMark,
  isStoredDraft,
  openDraftOf,
} from './agentRecord'
import type { CatalogueChanges } from './catalogueState'
import type { AgentList } from './createAgentList'
import { type AgentWithDraft, createGroupCommits, keyOf } from './createGroupCommits'

/** What people do with the drafts of agents. They act on the drafts as the list has them by then. */
export interface DraftActions {
  /** Sees to it that an agent has a draft. */
  openDraft(selector: string): Promise<boolean>
  /** Takes back a draft that was begun here and that nobody has changed since. */
  closeDraft(selector: string): Promise<void>
  saveDraft(selector: string, fields: AgentDraftFields): Promise<boolean>
  /**
   * False both when the check could not be made and when it found the draft invalid.
   */
  validateDraft(selector: string): Promise<boolean>
  /** `builderChatId` is the chat with the Builder beside the drafts; null until it is open. */
  commitDraft(selector: string, builderChatId: string | null): Promise<boolean>
  /**
   * Has no result to return: failures end up in `failedDrafts` and in the messages.
   */
  commitAll(builderChatId: string | null): Promise<void>
  discardDraft(selector: string): Promise<boolean>
  /**
   * True also when there was no draft to discard.
   */
  discardAll(): Promise<boolean>
  /** Gives an agent that came with the deployment a draft with its first content. */
  resetDraft(selector: string): Promise<boolean>
}

interface DraftHost extends Pick<CatalogueChanges, 'store' | 'attempt' | 'tell' | 'whileSaving'> {
  connection: Connection
  client: AgentCatalogClient
  list: AgentList
  /**
   * Where the group commits keep their request and group id across a restart.
   */
  values: StoredValues
}

/**
 * Narrows the type as well, so that callers can read `draft.draft_version` without another check.
 */
const hasDraft = (agent: AgentCatalogItem): agent is AgentWithDraft => Boolean(agent.draft)

export function createDraftActions(host: DraftHost): DraftActions & {
  /** Follows groups of drafts as long as somebody sees the page; a group of an earlier visit at once. */
  follow(signal: AbortSignal): void
} {
  const { connection, client, list, store, attempt, tell, whileSaving } = host
  const { clock, session } = connection
  const groups = createGroupCommits({ ...connection, client }, host.values)
  // Until `follow` hands over the signal of a visit, a group is waited for as long as the session
  // lasts.
  let visit: AbortSignal = session.signal
  /** Drafts that were begun to be looked at, as they were then. */
  const opened = new Set<string>()
  // Drafts being taken back, by selector. `openDraft` waits for them, or it would count on a draft
  // that is about to vanish.
  const closing = new Map<string, Promise<void>>()

  const withDraft = () => (list.resource.store.getState().data ?? []).filter(hasDraft)

  // Works on a copy, so that the map already in the store stays as it was. A null mark clears the
  // failure of that agent and leaves the others.
  function markFailed(selector: string, mark: string | null) {
    const failedDrafts = new Map(store.getState().failedDrafts)
    if (mark) failedDrafts.set(selector, mark)
    else failedDrafts.delete(selector)
    store.setState({ failedDrafts })
  }

  /** Somebody else may have begun a draft meanwhile. */
  async function createOrRead(selector: string, expected_definition_version: number) {
    try {
      const draft = await client.createAgentDraft(selector, { expected_definition_version })
      // Only a draft created here is remembered. One that is read after a conflict belongs to
      // somebody else, and `closeDraft` must leave it alone.
      opened.add(draftMark(draft))
      return draft
    } catch (failure) {
      if (!isConflict(failure)) throw failure
    }
    try {
      return await client.getAgentDraft(selector)
    } catch (failure) {
      // The draft existed at the conflict and was gone at the read, so a plain "not found" would
      // explain little.
      if (!isNotFound(failure)) throw failure
      throw new Error(
        'The draft was created by another editor but is no longer available. Refresh the catalog and try again.',
      )
    }
  }

  // Goes without `attempt` and catches its own failures: nobody asked for this discard, so nobody
  // is told, and `closeDraft` can await it without a rejection.
  async function takeBack(selector: string, draftVersion: number) {
    try {
      const { item } = await discard(client, selector, draftVersion)
      if (item) list.put(item)
      else list.amend(selector, { draft: null })
    } catch {
      // Somebody has changed it after all, or it stays in the list of drafts.
      list.refreshSoon()
    }
  }

  /** Waits for the end of a group, and marks what it has left behind. */
  async function followGroup(
    wait: () => Promise<AgentCommitGroup | null>,
    sent: readonly AgentWithDraft[] = [],
  ) {
    // Remembers the visit this wait belongs to, since `follow` may replace `visit` before the
    // group ends.
    const begun = visit
    store.setState({ isCommittingAll: true })
    try {
      const group = await wait()
      // The refresh comes first, so that the marks are set beside the list as the group has left
      // it.
      await list.resource.refresh()
      if (group) markFailedMembers(group, sent)
    } catch (failure) {
      // The visit is over, and its failure concerns nobody on the page now.
      if (begun.aborted) return
      // Without an answer the same drafts are sent again.
      if (isConflict(failure)) await list.resource.refresh()
      tell({ error: wordDeploymentFailure(failure) })
    } finally {
      // The next visit follows the group itself.
      if (begun === visit) store.setState({ isCommittingAll: false })
    }
  }

  function markFailedMembers({ members }: AgentCommitGroup, sent: readonly AgentWithDraft[]) {
    // Starts from an empty map, so earlier marks go. With A succeeded, B failed and C blocked,
    // only B and C are marked, provided that their drafts are found.
    const marks = new Map<string, string>()
    for (const { selector, state } of members) {
      if (state !== 'failed' && state !== 'blocked') continue
      // The draft as it was sent comes first, because the refreshed list may already hold a later
      // one. A resumed group has no sent drafts and falls back on the list.
      const before = sent.find((agent) => agentSelector(agent) === selector)
      const draft = (before ?? list.find(selector))?.draft
      if (draft) marks.set(selector, draftMark(draft))
    }
    store.setState({ failedDrafts: marks })
  }

  return {
    follow(signal) {
      // Must be set before `followGroup` starts, which takes `visit` as its own.
      visit = signal
      if (groups.isUnderWay()) void followGroup(() => groups.resume(signal))
    },

    async openDraft(selector) {
      // The lookup below has to come after this wait, so that it sees the list without the draft
      // that was taken back.
      await closing.get(selector)
      const agent = list.find(selector)
      if (!agent) return false
      if (openDraftOf(agent)) return true
      if (agent.archived) return false
      // An agent without a lock version is sent as version 0.
      const draft = await attempt(() => createOrRead(selector, agent.lock_version ?? 0))
      if (draft) list.amend(selector, { draft })
      return draft !== null
    },

    async closeDraft(selector) {
      const draft = list.find(selector)?.draft
      // `delete` tests and forgets in one step: a second close of the same draft does nothing, and
      // a draft whose mark has changed since it was begun is kept.
      if (!draft || !opened.delete(draftMark(draft))) return
      const closed = takeBack(selector, draft.draft_version)
      // Registered before the wait, so that an `openDraft` arriving meanwhile finds it.
      closing.set(selector, closed)
      await closed
      closing.delete(selector)
    },

    async saveDraft(selector, fields) {
      const agent = list.find(selector)
      const draft = agent && openDraftOf(agent)
      if (!draft) return false
      // A stored draft is guarded by its version; one that is not stored yet, by the hash of the
      // content it is based on.
      const expected = isStoredDraft(draft)
        ? { expected_draft_version: draft.draft_version }
        : { base_effective_hash: draft.content_hash ?? '' }
      const saved = await attempt(
        () => client.updateAgentDraft(selector, { ...fields, ...expected }),
        { conflict: 'This draft changed elsewhere. Review it, then update again.' },
      )
      if (!saved) return false
      // The next action takes its version from here. If version 3 was sent and the answer carries
      // 4, the next save expects 4.
      list.amend(selector, { draft: saved })
      tell({ notice: 'Draft saved. It is not committed yet.' })
      return true
    },

    async validateDraft(selector) {
      const checked = await attempt(() => client.validateAgentDraft(selector))
      if (!checked) return false
      // Put into the list even when invalid, since the answer's draft can carry the validation
      // errors that the editor shows.
      list.amend(selector, { draft: checked.draft })
      tell({
        notice: checked.valid
          ? 'Draft is valid.'
          : 'Draft needs changes before it can be committed.',
      })
      return checked.valid
    },

    async commitDraft(selector, builder_chat_id) {
      const agent = list.find(selector)
      if (!agent?.draft) return false
      const { draft_version } = agent.draft
      const mark = draftMark(agent.draft)
      // With a chat, the mark of an earlier attempt is cleared; without one, this attempt has
      // failed already.
      markFailed(selector, builder_chat_id ? null : mark)
      if (!builder_chat_id) {
        tell({ error: 'Agent Builder is still loading. Try Commit again in a moment.' })
        return false
      }
      const request = {
        expected_draft_version: draft_version,
        expected_definition_version: definitionVersion(agent),
        builder_chat_id,
      }
      // The key is made readable by `keyOf`: selector `a`, version 3 and key `k` give
      // `agent-commit-a-3-k`.
      const commit = (key: string) =>
        client.commitAgentDraft(selector, {
          ...request,
          idempotency_key: keyOf(selector, draft_version, key),
        })
      const keys = intentKeysOf(connection, `commit of agent ${selector}`)
      // The intent holds the mark beside the request, so a draft with other content does not pass
      // for the same commit merely because its versions agree.
      const committed = await attempt(() => keys.send(JSON.stringify([mark, request]), commit), {
        conflict: 'Commit conflict: the agent changed elsewhere. Review it, then commit again.',
      })
      if (!committed) {
        // Uses the mark taken before sending, not that of whatever draft the list holds by now.
        markFailed(selector, mark)
        return false
      }
      list.put(committed)
      tell({ notice: 'Agent committed.' })
      return true
    },

    async commitAll(builderChatId) {
      // `followGroup` sets this flag before its first wait, so a second click finds it set.
      if (store.getState().isCommittingAll) return
      if (!builderChatId) {
        tell({ error: 'Agent Builder is still loading. Try Commit all again in a moment.' })
        return
      }
      // Both lists are taken before the group starts, so the closing notice speaks of the drafts
      // as they were at the click.
      const members = withDraft().filter(({ draft }) => isStoredDraft(draft))
      const others = withDraft().filter(({ draft }) => !isStoredDraft(draft))
      store.setState({ error: '', notice: '' })
      if (members.length > 0)
        await followGroup(() => groups.commit(members, builderChatId, visit), members)
      if (others.length === 0) return
      // Two leftover drafts B and C read as "B and C". The notice follows after the group has
      // ended, however it ended.
      const names = new Intl.ListFormat('en').format(others.map(({ name }) => name))
      tell({ notice: `Not committed, since nothing is stored of it yet: ${names}.` })
    },

    async discardDraft(selector) {
      const draft = list.find(selector)?.draft
      if (!draft) return false
      const discarded = await attempt(() => discard(client, selector, draft.draft_version), {
        conflict: 'Discard conflict: the draft changed elsewhere.',
      })
      if (!discarded) return false
      // Without an item the draft was gone already, and only the draft is cleared from the listed
      // agent.
      if (discarded.item) list.put(discarded.item)
      else list.amend(selector, { draft: null })
      tell({ notice: 'Draft discarded.' })
      return true
    },

    discardAll: () =>
      whileSaving(async () => {
        const targets = withDraft()
        if (targets.length === 0) return true
        // All are sent at once, each with its own time limit, and one rejection does not keep the
        // others from being waited for.
        const outcomes = await Promise.allSettled(
          targets.map((agent) =>
            withTimeLimit(clock, CHANGE_LIMIT_MS, () =>
              discard(client, agentSelector(agent), agent.draft.draft_version),
            ),
          ),
        )
        if (session.signal.aborted) return false
        // Needed after failures, too: if one of three is rejected, the other two drafts are gone
        // and must leave the list.
        await list.resource.refresh()
        const failed = outcomes.filter(({ status }) => status === 'rejected').length
        if (failed > 0) {
          tell({
            error: `Could not discard ${counted(failed, 'draft')}. Refresh the catalog and try again.`,
          })
          return false
        }
        // Reached only when no discard was rejected; otherwise the marks stay.
        store.setState({ failedDrafts: new Map() })
        tell({ notice: `${counted(targets.length, 'draft')} discarded.` })
        return true
      }),

    async resetDraft(selector) {
      const agent = list.find(selector)
      const draft = agent && openDraftOf(agent)
      // Resetting replaces the content of an open draft; it does not begin one.
      if (!draft) return false
      const expected = isStoredDraft(draft)
        ? {
            expected_definition_version: draft.definition_version ?? 0,
            expected_draft_version: draft.draft_version,
          }
        : { base_effective_hash: draft.content_hash ?? '' }
      const reset = await attempt(() => client.resetAgentToSeed(selector, expected), {
        conflict: 'Reset conflict: the agent changed elsewhere.',
        // Only a missing seed gets words of its own here; for other failures this returns
        // undefined.
        failure: (failure) =>
          isNotFound(failure)
            ? 'This Agent no longer has a built-in seed. Keep its committed version or discard its draft.'
            : undefined,
      })
      if (!reset) return false
      list.amend(selector, { draft: reset })
      tell({ notice: 'Draft reset to the catalog seed.' })
      return true
    },
  }
}

/** A draft that is gone already needs no discarding. */
async function discard(client: AgentCatalogClient, selector: string, version: number) {
  // The answer is wrapped in an object so that a draft already gone, `{ item: null }`, differs
  // from the null that callers treat as a failed attempt.
  try {
    return { item: await client.discardAgentDraft(selector, { expected_draft_version: version }) }
  } catch (failure) {
    if (!isNotFound(failure)) throw failure
    return { item: null }
  }
}
