/*
 * Keeps one person's chats with the Builder in a store and offers the actions that change them.
 * `start` reads the list, creates a chat if none is active and opens it. Opening sets up an event
 * log and a socket stream; the stream hands its events to the log, and `apply` folds what the log
 * passes on into the timeline. Actions go through `run`, which records what is under way and what
 * failed, while their effect on the timeline arrives as events. Reading and streaming end with the
 * session or with the function that `start` returns.
 */
import { latest } from '@shared/async/latest'
import { withTimeLimit } from '@shared/async/timeLimit'
import { createFrameStore } from '@renderer/kit/lib/createFrameStore'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createEventLog, type EventLog } from '@renderer/services/reading/eventLog'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { createBuilderClient } from '@renderer/services/loomwell/agentBuilder/builderClient'
import type { BuilderChat } from '@renderer/services/loomwell/agentBuilder/chats'
import type { BuilderV2Event } from '@renderer/services/loomwell/agentBuilder/events'
import { readBuilderEvents } from '@renderer/services/loomwell/agentBuilder/replay'
import {
  type BuilderStreamFrame,
  openBuilderChatStream,
} from '@renderer/services/loomwell/agentBuilder/stream'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'
import type { OpenSocket } from '@renderer/services/sockets/socket'
import {
  CHANGE_LIMIT_MS,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'
import { addEvents, EMPTY_TIMELINE, isWorking, type Timeline } from './timeline'

type Task = 'send' | 'stop' | 'clear' | 'continue'

export interface AgentBuilderState {
  readonly chats: readonly BuilderChat[]
  /** The one that is shown; null until there is one. */
  readonly openChat: BuilderChat | null
  /** The one that takes messages, whichever is shown. */
  readonly activeChatId: string | null
  readonly timeline: Timeline
  /** When the first message of a chat was sent, for those that were open here. */
  readonly firstRequests: ReadonlyMap<string, string>
  /** The events of the open chat are still being read. */
  readonly isOpening: boolean
  readonly running: ReadonlySet<Task>
  readonly error: string
  /** Asking again is of use. */
  readonly canRetry: boolean
}

export interface AgentBuilder {
  readonly store: ReadableStore<AgentBuilderState>
  start(): () => void
  /** Resolves with whether the deployment has taken the message. It takes the same key once. */
  send(text: string, key: string): Promise<boolean>
  clearError(): void
  stop(): Promise<boolean>
  /** Archives the open chat and opens an empty one. */
  clear(): Promise<boolean>
  continueInNewChat(): Promise<boolean>
  selectChat(id: string): void
  /** Reads everything again, beginning with the list of chats. */
  retry(): void
}

interface AgentBuilderHost {
  connection: Connection
  openSocket: OpenSocket
  /** The Builder has changed, checked or committed a draft, or may have. */
  onDraftChanged(): void
}

/**
 * 'unknown' is among them because such an event may have touched a draft, so the host is told
 * rather than left with an old one.
 */
const DRAFT_EVENTS: readonly string[] = ['draft_diff', 'validation', 'commit_activity', 'unknown']

/**
 * Every builder begins with this same object. Its map and set must be copied on change, as `apply`
 * and `run` do, and never mutated.
 */
const NOTHING: AgentBuilderState = {
  chats: [],
  openChat: null,
  activeChatId: null,
  timeline: EMPTY_TIMELINE,
  firstRequests: new Map(),
  isOpening: false,
  running: new Set(),
  error: '',
  canRetry: false,
}

/**
 * Either source is enough: an archive event in the timeline counts even while the record of the
 * chat still says active.
 */
export const isReadOnly = ({ openChat, timeline }: AgentBuilderState): boolean =>
  openChat?.status === 'archived' || timeline.isArchived

/** The chat with the agent that edits the drafts of agents. */
export function createAgentBuilder({
  connection,
  openSocket,
  onDraftChanged,
}: AgentBuilderHost): AgentBuilder {
  const { clock, session, transport } = connection
  const client = createBuilderClient(transport)
  const keys = createIntentKeys()
  const state = createFrameStore(NOTHING)
  const set = (change: Partial<AgentBuilderState>) =>
    state.change((before) => ({ ...before, ...change }))
  /** Reading the list, and the chat that is open: each ends with the next of its kind. */
  const loads = latest()
  const openings = latest()
  /** Of the open chat. */
  let log: EventLog<BuilderV2Event> | null = null

  const fail = (failure: unknown) => set({ error: wordDeploymentFailure(failure), canRetry: true })

  // Replaces a known chat where it stands and puts a new one first. The result is a new array, so
  // the list in the store is not mutated.
  const withChat = (chats: readonly BuilderChat[], chat: BuilderChat) =>
    chats.some(({ chat_id }) => chat_id === chat.chat_id)
      ? chats.map((each) => (each.chat_id === chat.chat_id ? chat : each))
      : [chat, ...chats]

  // Collects pages until one comes without a cursor. A page that fails rejects the whole list, and
  // the next attempt begins again at the first page with an empty array.
  async function listChats(): Promise<BuilderChat[]> {
    const chats: BuilderChat[] = []
    let cursor: string | undefined
    do {
      const page = await client.listBuilderChats(cursor)
      chats.push(...page.chats)
      cursor = page.next_cursor ?? undefined
    } while (cursor)
    return chats
  }

  const createChat = () =>
    keys.send('create', (key) =>
      client.createBuilderChat({ idempotency_key: `builder-create-${key}` }),
    )

  /** Repeats itself while the deployment is away. */
  async function load() {
    // Taking a new signal ends the load before it, so `retry` during a load does not leave two of
    // them running.
    const signal = loads(session.signal)
    // Shows the failure of an attempt while the repetition goes on. The error is thrown again
    // because `readUntilAnswered` has to see it to try once more; after an abort nothing is shown.
    const telling =
      <Result>(read: () => Promise<Result>) =>
      async () => {
        try {
          return await read()
        } catch (failure) {
          if (!signal.aborted) fail(failure)
          throw failure
        }
      }
    try {
      const chats = await readUntilAnswered(telling(listChats), signal, clock)
      const active = chats.find(({ status }) => status === 'active')
      // The creation is repeated apart from the list, so a lost answer here does not cause the
      // list to be read again.
      const chat = active ?? (await readUntilAnswered(telling(createChat), signal, clock)).chat
      set({ chats: withChat(chats, chat), activeChatId: chat.chat_id, error: '', canRetry: false })
      open(chat)
    } catch {
      // The state tells the failure, or nobody waits any more.
    }
  }

  // Shows a chat and reads its events from the beginning. Taking the signal first ends the log and
  // the stream of the chat before, so their events cannot land in the timeline that is emptied
  // next.
  function open(chat: BuilderChat) {
    const signal = openings(session.signal)
    set({ openChat: chat, timeline: EMPTY_TIMELINE, isOpening: true, error: '', canRetry: false })
    // Success is reported as a null failure. Without this flag, a successful read would also wipe
    // an error that came from elsewhere, such as a message that could not be sent.
    let hasFailed = false
    const events = createEventLog<BuilderV2Event>({
      clock,
      signal,
      readAfter: (seq) => readBuilderEvents(client, chat.chat_id, seq, signal),
      apply,
      onFailure(failure) {
        if (failure) fail(failure)
        else if (hasFailed) set({ error: '', canRetry: false })
        hasFailed = failure !== null
      },
    })
    const stream = openBuilderChatStream(
      {
        chatId: chat.chat_id,
        // The stream keeps the log it was opened with rather than the outer `log`, which by then
        // may belong to another chat.
        onFrame: (frame) => receive(frame, events, chat.chat_id),
        onError: () => void events.catchUp(),
      },
      { session, openSocket, clock },
    )
    signal.addEventListener('abort', stream.close)
    log = events
    // After an abort another chat may be opening, and its `isOpening` must not be reset from here.
    void events.catchUp().then(() => !signal.aborted && set({ isOpening: false }))
  }

  function apply(events: readonly BuilderV2Event[]) {
    // Pieces of text come in quick succession and can wait for the next frame. A batch with
    // anything else in it changes the store at once, so that a tool call or an end is not held
    // back.
    const isText = events.every(({ type }) => type === 'assistant_chunk')
    const change = isText ? state.changeSoon : state.change
    change((before) => {
      const timeline = addEvents(before.timeline, events)
      const { firstRequestAt } = timeline
      const id = before.openChat?.chat_id ?? ''
      // The time is noted once for each chat and kept outside the timeline, because `open` empties
      // that. The label of a past chat can thus still show it after another one was opened.
      const isNews = firstRequestAt !== null && !before.firstRequests.has(id)
      return {
        ...before,
        timeline,
        ...(isNews && { firstRequests: new Map([...before.firstRequests, [id, firstRequestAt]]) }),
      }
    })
    // Told after the change to the store has been requested, and once for a batch, however many of
    // its events concern drafts.
    if (events.some(({ type }) => DRAFT_EVENTS.includes(type))) onDraftChanged()
  }

  function receive(frame: BuilderStreamFrame, log: EventLog<BuilderV2Event>, chatId: string) {
    switch (frame.type) {
      case 'builder_event':
        if (frame.event.chat_id === chatId) log.receive(frame.event)
        break
      // Carries a newer record of the chat. An archived one leaves `activeChatId` as it is, since
      // another chat may be the one that takes messages.
      case 'builder_snapshot': {
        const { chat } = frame
        set({
          openChat: chat,
          chats: withChat(state.now().chats, chat),
          ...(chat.status === 'active' && { activeChatId: chat.chat_id }),
        })
        break
      }
      case 'error':
        // The message comes from the deployment over the socket, and reading everything again is
        // not offered for it.
        set({ error: frame.message, canRetry: false })
    }
  }

  /** One of each kind at a time. What is open stays so until it has succeeded. */
  async function run(task: Task, act: () => Promise<void>): Promise<boolean> {
    // Checking and entering the task happen without a wait in between, so a second call of the
    // same kind cannot slip through. Different kinds may overlap.
    const { running } = state.now()
    if (running.has(task)) return false
    set({ running: new Set([...running, task]), error: '', canRetry: false })
    try {
      await withTimeLimit(clock, CHANGE_LIMIT_MS, act, session.signal)
      return true
    } catch (failure) {
      // False means that no success was seen, not that nothing happened: the deployment may have
      // acted and its answer been lost. When the session has ended, the failure is not shown.
      if (!session.signal.aborted) fail(failure)
      return false
    } finally {
      // Reads the state anew, because other tasks may have begun or ended during the wait, and a
      // set from before it would undo that.
      set({ running: new Set([...state.now().running].filter((other) => other !== task)) })
    }
  }

  /** Opens the chat that takes the place of another one. */
  async function replaceChat(
    task: 'clear' | 'continue',
    make: (id: string) => Promise<{ chat: BuilderChat }>,
  ) {
    // Gives false while a job works. The id is taken before the wait, so choosing another chat
    // meanwhile does not change which one is replaced.
    const { openChat, timeline } = state.now()
    if (!openChat || isWorking(timeline)) return false
    const { chat_id: id } = openChat
    return run(task, async () => {
      const { chat } = await make(id)
      // The answer is used for the new chat alone, so the old one is marked as archived here.
      const chats = state
        .now()
        .chats.map((each) => (each.chat_id === id ? { ...each, status: 'archived' } : each))
      set({ chats: withChat(chats, chat), activeChatId: chat.chat_id })
      open(chat)
    })
  }

  return {
    store: state.store,
    start() {
      void load()
      return () => {
        loads.abort()
        openings.abort()
      }
    },
    retry: () => void load(),
    clearError: () => set({ error: '', canRetry: false }),
    async send(text, key) {
      const { openChat, timeline } = state.now()
      const content = text.trim()
      // A refusal here sets no error and makes no request. Blank text counts as empty, and "Hi "
      // goes out as "Hi".
      if (!openChat || !content || isReadOnly(state.now()) || isWorking(timeline)) return false
      const { chat_id: id } = openChat
      const isSent = await run('send', () =>
        client.sendBuilderMessage(id, { content, idempotency_key: `builder-message-${key}` }),
      )
      // The socket, which tells of it, may still wait for its next connection.
      if (isSent) void log?.catchUp()
      return isSent
    },
    // Success means that the request was accepted; the chat counts as working until an event says
    // otherwise.
    async stop() {
      const { openChat, timeline } = state.now()
      if (!openChat || !isWorking(timeline)) return false
      return run('stop', () => client.stopBuilderJob(openChat.chat_id))
    },
    // The intent contains the id of the chat, so keys for clearing one chat are kept apart from
    // those for another.
    clear: () =>
      replaceChat('clear', (id) =>
        keys.send(`clear ${id}`, (key) =>
          client.clearBuilderChat(id, { idempotency_key: `builder-clear-${key}` }),
        ),
      ),
    continueInNewChat: () =>
      replaceChat('continue', (id) =>
        keys.send(`continue ${id}`, (key) => client.continueBuilderInNewChat(id, key)),
      ),
    // Ignores an unknown id, and also the chat that is open, which would otherwise lose its
    // timeline and be read again. `activeChatId` stays, since looking at a chat does not make it
    // the one that takes messages.
    selectChat(id) {
      const { chats, openChat } = state.now()
      const chat = chats.find(({ chat_id }) => chat_id === id)
      if (chat && openChat?.chat_id !== id) open(chat)
    },
  }
}
