import { latest, type Latest } from '@shared/async/latest'
import { createSerialQueue, type SerialQueue } from '@shared/async/queue'
import { sleep } from '@shared/time/clock'
import type { StoreApi } from 'zustand/vanilla'
import {
  targetOf,
  UNFILED,
  type ChatThread,
  type ChatThreadKey,
  type ProjectTarget,
} from './chatThread'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { NavigateOptions } from '@renderer/kit/router/pageHistory'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { formatLoomwellError, isNotFound } from '@renderer/services/loomwell/transport'
import { untilReturn } from '@renderer/services/session/returns'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import { laterMs } from '../turns/readUntil'
import type { ChatThreadController, ChatThreadState } from './chatSessionTypes'
import type { ConversationList } from './conversationList'
import { activeThread } from './selectors'
import type { ActivationPorts, ThreadActivation } from './threadActivation'
import { EMPTY_COMPOSER, rejectReplies } from './outgoingMessages'
import type { ThreadTurns } from './threadTurns'

/** The moves of one conversation that are not all answered yet. */
interface Moves {
  oneByOne: SerialQueue
  newest: Latest
  /** Where the deployment has the conversation. */
  row: ConversationSummary | undefined
  target: ProjectTarget
}

interface ActionPorts extends WorkspacePorts, ActivationPorts {
  /** The calendar's conversation, while that is being opened. Whatever a person opens later takes its place. */
  calendarOpening: Latest
  list: ConversationList
  threads: ThreadActivation
  turns: ThreadTurns
}

type ConversationActions = Pick<
  ChatThreadController,
  | 'openChatConversation'
  | 'retryOpening'
  | 'catchUp'
  | 'moveConversation'
  | 'renameConversation'
  | 'deleteConversation'
>

/** What people do with the entries of the conversation list. */
export function createConversationActions(
  store: StoreApi<ChatThreadState>,
  ports: ActionPorts,
): ConversationActions {
  const { connection, status, navigate, project, documentReader } = ports
  const { calendarOpening, list, threads, turns } = ports
  const opening = latest()
  const catchingUp = latest()
  /** Reads the conversation that was opened last, which has failed. */
  let retry: (() => Promise<void>) | null = null
  const moving = new Map<string, Moves>()

  function signedIn(purpose: string) {
    const current = connection()
    if (!current) throw new Error(`Log in before ${purpose}.`)
    return { client: createChatClient(current.transport), signal: current.session.signal }
  }

  const threadOf = (conversationId: string): ChatThread | undefined =>
    store.getState().chatThreads.get(threads.keyOf(conversationId))

  const isActive = (key: ChatThreadKey) => store.getState().activeChatKey === key

  const navigateToThread = (thread: ChatThread, options?: NavigateOptions) => {
    const { calendarSelection, conversationId } = thread
    const query = conversationId ? `?conversation=${encodeURIComponent(conversationId)}` : ''
    navigate(calendarSelection ? `/calendar${query}` : '/', options)
  }

  /** Gives a thread that exists its group; the group on screen follows the thread on screen. */
  function retarget(conversationId: string, projectTarget: ProjectTarget) {
    const thread = threadOf(conversationId)
    if (!thread) return
    threads.updateThread(thread.key, (current) => ({ ...current, projectTarget }))
    if (isActive(thread.key)) project.selectChatProjectTarget(projectTarget)
  }

  function movesOf(id: string): Moves {
    const row = store.getState().chatConversations.find((each) => each.id === id)
    const target = row ? targetOf(row.project_id) : (threadOf(id)?.projectTarget ?? UNFILED)
    const moves = moving.get(id) ?? {
      oneByOne: createSerialQueue(),
      newest: latest(),
      row,
      target,
    }
    moving.set(id, moves)
    return moves
  }

  /** What a deleted project held goes back to the conversations without one. */
  function releaseConversations(projectId: string) {
    list.update((rows) =>
      rows.map((row) => (row.project_id === projectId ? { ...row, project_id: null } : row)),
    )
    for (const { key, projectTarget } of store.getState().chatThreads.values())
      if (projectTarget === projectId)
        threads.updateThread(key, (thread) => ({ ...thread, projectTarget: UNFILED }))
  }
  // It may have been deleted on another device.
  project.store.subscribe(({ chatProjects }, before) => {
    for (const { id } of before.chatProjects)
      if (!chatProjects.some((each) => each.id === id)) releaseConversations(id)
  })

  /** If it is on screen, a new chat of that group takes its place. */
  function forgetThread(key: ChatThreadKey, target?: ProjectTarget) {
    const known = store.getState().chatThreads.get(key)
    rejectReplies(known?.queuedMessages ?? [])
    turns.drop(key)
    if (known)
      threads.updateThread(key, (thread) => ({
        ...thread,
        ...EMPTY_COMPOSER,
        messages: [],
        queuedMessages: [],
      }))
    store.setState(({ chatThreads, conversationIdToKey }) => ({
      chatThreads: without(chatThreads, (each) => each === key),
      conversationIdToKey: without(conversationIdToKey, (_id, its) => its === key),
    }))
    documentReader.deleteStoredDocumentReader(key)
    if (!isActive(key)) return
    threads.beginThread(target)
    // Whoever has gone to another page stays there; the calendar's shows no chat but its own.
    if (known?.calendarSelection) navigate('/', { behindSettings: true })
  }

  /** Goes on by itself while the deployment is away; the failure stands there until it has answered. */
  async function readConversation(
    id: string,
    thread: ChatThread,
    failures = 0,
    forgetFailure = () => {},
  ) {
    retry = null
    const current = connection()
    if (!current) return
    const signal = opening(current.session.signal)
    const waits = untilReturn(current.clock)
    try {
      const client = createChatClient(current.transport)
      const follower = turns.of(thread.key)
      const before = follower?.changes()
      const conversation = await client.getChatConversation(id, signal)
      signal.throwIfAborted()
      forgetFailure()
      // A turn has begun or ended meanwhile, of which this answer knows nothing.
      if (follower?.changes() !== before) return await readConversation(id, thread)
      const read = turns.receive(conversation)
      // A person who has opened another chat meanwhile stays there.
      if (!isActive(read.key)) return
      project.selectChatProjectTarget(read.projectTarget)
      if (read.calendarSelection !== thread.calendarSelection)
        navigateToThread(read, { behindSettings: true })
    } catch (failure) {
      if (signal.aborted) return
      if (isNotFound(failure)) {
        forgetFailure()
        return turns.loseConversation(thread.key)
      }
      if (!isActive(thread.key)) return
      const forget = status.showError(formatLoomwellError(failure))
      retry = async () => {
        if (current.session.signal.aborted) return
        forget()
        await readConversation(id, thread)
      }
      if (isFinalFailure(failure)) return
      sleep(waits, laterMs(failures), signal).then(
        () => readConversation(id, thread, failures + 1, forget),
        () => undefined, // Something else was opened, or somebody was quicker.
      )
    }
  }

  return {
    async openChatConversation(id, options) {
      calendarOpening.abort()
      const local = store.getState().chatThreads.get(id)
      if (local) {
        opening.abort()
        status.clearError()
        threads.activate(local)
        return navigateToThread(local, options)
      }
      if (!connection()) return void status.showError('Log in before opening chat history.')
      status.clearError()
      const thread = threads.activateConversation(id)
      navigateToThread(thread, options)
      await readConversation(id, thread)
    },
    retryOpening: async () => retry?.(),

    async catchUp() {
      const current = connection()
      const { conversationId, isRead, key } = activeThread(store.getState())
      const follower = turns.of(key)
      // What is being answered or opened comes by itself.
      if (!current || !conversationId || !isRead || follower?.current()) return
      const signal = catchingUp(current.session.signal)
      const changes = follower?.changes()
      try {
        const client = createChatClient(current.transport)
        const conversation = await client.getChatConversation(conversationId, signal)
        if (!signal.aborted && follower?.changes() === changes) turns.receive(conversation)
      } catch (failure) {
        // Anything else shows when somebody does something here.
        if (!signal.aborted && isNotFound(failure)) turns.loseConversation(key)
      }
    },

    async moveConversation(id, projectId) {
      const { client, signal: session } = signedIn('moving a chat')
      const moves = movesOf(id)
      const signal = moves.newest(session)
      status.clearError()
      const updated_at = new Date().toISOString()
      list.update((rows) =>
        rows.map((row) => (row.id === id ? { ...row, project_id: projectId, updated_at } : row)),
      )
      retarget(id, targetOf(projectId))
      // The deployment gets them in the order in which the person made them.
      await moves.oneByOne(async () => {
        if (signal.aborted) return
        try {
          moves.row = await client.moveChatConversation(id, projectId)
          moves.target = targetOf(moves.row.project_id)
        } catch (failure) {
          if (!signal.aborted) status.showError(formatLoomwellError(failure))
        }
        if (session.aborted) moving.delete(id)
        if (signal.aborted) return
        moving.delete(id)
        if (moves.row) list.put(moves.row)
        retarget(id, moves.target)
      })
    },

    async renameConversation(id, title) {
      const { client, signal } = signedIn('renaming a chat')
      status.clearError()
      const renamed = await status.whileBusy(() => client.renameChatConversation(id, title))
      signal.throwIfAborted()
      list.put(renamed)
    },

    async deleteConversation(listedId) {
      const listed = store.getState().chatThreads.get(listedId)
      if (listed && !listed.conversationId) return forgetThread(listedId)
      // The deployment may have made the conversation while the person was asked.
      const id = listed?.conversationId ?? listedId
      const { client, signal } = signedIn('deleting a chat')
      status.clearError()
      await status.whileBusy(() =>
        client.deleteChatConversation(id).catch((failure: unknown) => {
          // Somebody was quicker, on another device.
          if (!isNotFound(failure)) throw failure
        }),
      )
      signal.throwIfAborted()
      const key = threads.keyOf(id)
      const row = store.getState().chatConversations.find((each) => each.id === id)
      list.remove(id)
      forgetThread(key, row && targetOf(row.project_id))
    },
  }
}

const without = <Key, Value>(
  entries: ReadonlyMap<Key, Value>,
  leaves: (key: Key, value: Value) => boolean,
): ReadonlyMap<Key, Value> =>
  new Map(Array.from(entries).filter(([key, value]) => !leaves(key, value)))
