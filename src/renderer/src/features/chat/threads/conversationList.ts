import { latest, type Latest } from '@shared/async/latest'
import type { StoreApi } from 'zustand/vanilla'
import { targetOf, UNFILED, type ProjectTarget } from './chatThread'
import { upsertChatConversation } from './conversationRows'
import { createChatClient, type ChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { readInBackground } from '@renderer/services/reading/readUntilAnswered'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import type { ChatThreadState } from './chatSessionTypes'

const PAGE_SIZE = 5
const LARGEST_PAGE = 100

type Cursors = ReadonlyMap<ProjectTarget, string | null>
type Change = (state: ChatThreadState) => Partial<ChatThreadState>
type Rows = readonly ConversationSummary[]
type RowChange = (rows: Rows) => ConversationSummary[]

const IDLE = {
  loadingConversationPageTargets: new Set<ProjectTarget>(),
  isLoadingChatHistory: false,
} satisfies Partial<ChatThreadState>

/** The deployment's list of conversations, a page at a time for each group. */
export function createConversationList(
  store: StoreApi<ChatThreadState>,
  { connection, status }: Pick<WorkspacePorts, 'connection' | 'status'>,
) {
  const refreshing = latest()
  const loadingPages = new Map<ProjectTarget, Latest>()
  /** What is done to the rows while answers are on their way, which know nothing of it. */
  const changesSince = new Set<RowChange[]>()
  /** Takes back the last failure that was shown for this list. */
  let forgetFailure = () => {}

  /** Drops the answers of every request under way. */
  function dropRequests() {
    refreshing.abort()
    for (const page of loadingPages.values()) page.abort()
    loadingPages.clear()
    store.setState(IDLE)
  }

  /** Runs a request whose answer counts only while nothing newer replaces it. */
  async function attempt(
    signal: AbortSignal,
    load: (bringUpToDate: RowChange) => Promise<Change>,
    settle: Change,
  ) {
    const changes: RowChange[] = []
    changesSince.add(changes)
    const bringUpToDate: RowChange = (rows) =>
      changes.reduce((changed, change) => change(changed), [...rows])
    try {
      const change = await load(bringUpToDate)
      signal.throwIfAborted()
      forgetFailure()
      store.setState(change)
    } catch (failure) {
      if (!signal.aborted) forgetFailure = status.showError(formatLoomwellError(failure))
      throw failure
    } finally {
      changesSince.delete(changes)
      if (!signal.aborted) store.setState(settle)
    }
  }

  async function refreshChatConversations() {
    const current = connection()
    if (!current) return
    dropRequests()
    const signal = refreshing(current.session.signal)
    store.setState({ isLoadingChatHistory: true })
    const client = createChatClient(current.transport)
    const load = async (bringUpToDate: RowChange) => {
      const wanted = countByTarget(store.getState().chatConversations)
      const { conversations, cursors } = await loadAsFarAs(wanted, client, signal)
      return () => ({
        chatConversations: bringUpToDate(conversations),
        chatConversationNextCursors: cursors,
        isChatHistoryKnown: true,
      })
    }
    const read = () => attempt(signal, load, () => ({ isLoadingChatHistory: false }))
    await readInBackground(read, signal, current.clock)
  }

  async function loadMoreChatConversations(target: ProjectTarget) {
    const current = connection()
    const before = store.getState().chatConversationNextCursors.get(target)
    if (!current || !before) return
    const page = loadingPages.get(target) ?? latest()
    loadingPages.set(target, page)
    const signal = page(current.session.signal)
    store.setState(({ loadingConversationPageTargets: targets }) => ({
      loadingConversationPageTargets: new Set(targets).add(target),
    }))
    const client = createChatClient(current.transport)
    await attempt(
      signal,
      async (bringUpToDate) => {
        const { conversations, cursor } = await loadPage(client, target, before, PAGE_SIZE)
        return ({ chatConversations: known, chatConversationNextCursors: cursors }) => {
          const ids = new Set(known.map(({ id }) => id))
          const added = bringUpToDate(conversations).filter(({ id }) => !ids.has(id))
          return {
            chatConversations: [...known, ...added],
            chatConversationNextCursors: new Map(cursors).set(target, cursor),
          }
        }
      },
      ({ loadingConversationPageTargets: loading }) => ({
        loadingConversationPageTargets: new Set([...loading].filter((each) => each !== target)),
      }),
    ).catch(() => undefined)
  }

  function update(change: RowChange) {
    for (const changes of changesSince) changes.push(change)
    store.setState(({ chatConversations: rows }) => ({ chatConversations: change(rows) }))
  }

  return {
    refreshChatConversations,
    loadMoreChatConversations,
    update,
    put: (row: ConversationSummary) => update((rows) => upsertChatConversation(rows, row)),
    remove: (id: string) => update((rows) => rows.filter((row) => row.id !== id)),
    dropRequests,
  }
}

export type ConversationList = ReturnType<typeof createConversationList>

/** How much of each group is loaded, in the order in which the groups occur. */
function countByTarget(conversations: readonly ConversationSummary[]): Map<ProjectTarget, number> {
  const counts = new Map<ProjectTarget, number>()
  for (const { project_id } of conversations) {
    const target = targetOf(project_id)
    counts.set(target, (counts.get(target) ?? 0) + 1)
  }
  return counts
}

/** Reads the first pages, and more of those groups that showed more before. */
async function loadAsFarAs(
  wanted: ReadonlyMap<ProjectTarget, number>,
  client: ChatClient,
  signal: AbortSignal,
): Promise<{ conversations: ConversationSummary[]; cursors: Cursors }> {
  const first = await client.listChatConversationPage({ limit: PAGE_SIZE })
  const conversations = [...first.conversations]
  const cursors = new Map(
    first.pages.map(({ project_id, next_cursor }) => [targetOf(project_id), next_cursor]),
  )
  const loaded = countByTarget(conversations)
  for (const [target, count] of wanted) {
    let missing = count - (loaded.get(target) ?? 0)
    for (let before = cursors.get(target); before && missing > 0; before = cursors.get(target)) {
      signal.throwIfAborted()
      const page = await loadPage(client, target, before, Math.min(LARGEST_PAGE, missing))
      conversations.push(...page.conversations)
      cursors.set(target, page.cursor)
      missing -= page.conversations.length
      if (page.conversations.length === 0) break
    }
  }
  return { conversations, cursors }
}

async function loadPage(client: ChatClient, target: ProjectTarget, before: string, limit: number) {
  const projectId = target === UNFILED ? null : target
  const { conversations, pages } = await client.listChatConversationPage({
    limit,
    projectId,
    before,
  })
  const cursor = pages.find(({ project_id }) => project_id === projectId)?.next_cursor ?? null
  return { conversations, cursor }
}
