import { latest } from '@shared/async/latest'
import { withTimeLimit } from '@shared/async/timeLimit'
import { backoff } from '@shared/time/backoff'
import { sleep } from '@shared/time/clock'
import { createFrameStore } from '@renderer/kit/lib/createFrameStore'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { until } from '@renderer/kit/lib/until'
import { createEventLog } from '@renderer/services/reading/eventLog'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import {
  createWorkflowBuilderApi,
  type WorkflowBuilderEvent,
} from '@renderer/services/loomwell/workflows/builderApi'
import {
  openWorkflowBuilderStream,
  STREAM_WAITS,
} from '@renderer/services/loomwell/workflows/builderStream'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import { untilReturn } from '@renderer/services/session/returns'
import type { OpenSocket } from '@renderer/services/sockets/socket'
import {
  CHANGE_LIMIT_MS,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'
import {
  addEvents,
  type Conversation,
  EMPTY,
  isActiveStatus,
  withHistory,
  withMessage,
} from './conversation'

export interface WorkflowBuilderState extends Conversation {
  /** What the Builder does is followed. Nothing can be sent before. */
  readonly isFollowing: boolean
  readonly isBusy: boolean
  /** Why the last thing that somebody asked for was not done. */
  readonly error: string
  /** Why something is missing, which is read again by itself. */
  readonly readError: string
  /** The deployment refuses to tell more, until somebody asks again. */
  readonly isRefused: boolean
  /** Rises whenever the Builder may have changed the draft. */
  readonly draftChanges: number
}

/** The chat with the agent that edits the draft of one workflow. */
export interface WorkflowBuilder {
  readonly store: ReadableStore<WorkflowBuilderState>
  start(): () => void
  retry(): void
  /** Resolves with whether the deployment has taken the message. It takes the same key once. */
  send(text: string, key: string): Promise<boolean>
  clearError(): void
  stop(): Promise<void>
  /** Resolves with whether the conversation is gone. */
  clear(): Promise<boolean>
}

interface WorkflowBuilderHost {
  connection: Connection
  openSocket: OpenSocket
  workflowId: string
  protocol: WorkflowProtocol
}

const OPEN_LIMIT_MS = 5000
const STILL_LOADING = 'Workflow Builder is still loading. Send your message again in a moment.'
/** How many of the newest events and messages are read. */
const RECENT = 100

const hasCleared = ({ payload, type }: WorkflowBuilderEvent) =>
  type === 'chat_status' && payload.cleared === true
const hasEnded = ({ payload, type }: WorkflowBuilderEvent) =>
  type === 'job_status' && !isActiveStatus(String(payload.status))
/** These leave something in the history. */
const hasAnswered = (event: WorkflowBuilderEvent) =>
  event.type === 'assistant_segment' || hasEnded(event)
const mayChangeDraft = (event: WorkflowBuilderEvent) =>
  event.type === 'draft_diff' || event.type === 'validation' || hasAnswered(event)

export function createWorkflowBuilder(host: WorkflowBuilderHost): WorkflowBuilder {
  const { connection, openSocket, workflowId: id, protocol } = host
  const { clock, memory, session, transport } = connection
  const api = createWorkflowBuilderApi(transport, protocol)
  const state = createFrameStore<WorkflowBuilderState>({
    ...EMPTY,
    isFollowing: false,
    isBusy: false,
    error: '',
    readError: '',
    isRefused: false,
    draftChanges: 0,
  })
  const set = (change: Partial<WorkflowBuilderState>) =>
    state.change((before) => ({ ...before, ...change }))
  function noteDraftChange() {
    memory.forget()
    set({ draftChanges: state.now().draftChanges + 1 })
  }
  const visits = latest()
  const histories = latest()
  let log: ReturnType<typeof createEventLog<WorkflowBuilderEvent>> | null = null
  /** Rises with each status that the deployment has told of itself. */
  let statusCount = 0
  /** The number of the last message that was read. */
  let newestMessage = 0

  /** Says why something is still missing while it is read again and again. */
  async function readPatiently<Data>(read: () => Promise<Data>, signal: AbortSignal) {
    const attempt = async () => {
      try {
        return await read()
      } catch (failure) {
        if (!signal.aborted) tellMissing(failure)
        throw failure
      }
    }
    const data = await readUntilAnswered(attempt, signal, clock)
    tellMissing(null)
    return data
  }
  const tellMissing = (failure: unknown) =>
    set({ readError: failure ? formatLoomwellError(failure) : '' })

  async function readEvents(after: number, signal: AbortSignal, watermark?: number) {
    const events: WorkflowBuilderEvent[] = []
    let from = after
    for (;;) {
      const page = await api.events(id, from, watermark, signal)
      events.push(...page.events)
      if (!page.has_more || page.events.length === 0) return events
      from = page.next_seq
    }
  }

  async function readMessages(after: number, signal: AbortSignal) {
    const messages = await api.history(id, Math.max(0, after), signal)
    newestMessage = messages.at(-1)?.sequence ?? newestMessage
    return messages
  }

  /** Everything anew, from what the deployment has stored. Returns the number of the last event in it. */
  async function synchronise(signal: AbortSignal): Promise<number> {
    const { chat, events, messages } = await readPatiently(async () => {
      // No browser gives up soon what is no GET: one lost request would keep the conversation closed.
      const open = (limited: AbortSignal) => api.openChat(id, limited)
      const found = await withTimeLimit(clock, CHANGE_LIMIT_MS, open, signal)
      const { last_event_seq: last, last_message_seq } = found
      return {
        chat: found,
        events: await readEvents(Math.max(0, last - RECENT), signal, last),
        messages: await readMessages(last_message_seq - RECENT, signal),
      }
    }, signal)
    const read = withHistory({ ...addEvents(EMPTY, events), messages: [] }, messages, [])
    set({ ...read, jobStatus: chat.active_job_status ?? read.jobStatus })
    return events.at(-1)?.seq ?? chat.last_event_seq
  }

  /** Resolves when the deployment cannot go on from where the conversation is. */
  const listen = (start: number, onAccepted: () => void, signal: AbortSignal) =>
    new Promise<void>((resolve) => {
      const current = createEventLog<WorkflowBuilderEvent>(
        {
          clock,
          signal,
          readAfter: (seq) => readEvents(seq, signal),
          apply,
          onFailure: tellMissing,
        },
        start,
      )
      log = current
      set({ isFollowing: true, readError: '' })
      const close = openWorkflowBuilderStream(
        {
          workflowId: id,
          protocol,
          afterSeq: start,
          onAccepted,
          onEvent: (event) => event.workflow_id === id && current.receive(event),
          onError: (error) => set({ error }),
          onFailure: () => void current.catchUp(),
          onLost: resolve,
        },
        { session, openSocket, clock },
      )
      signal.addEventListener('abort', () => {
        close()
        resolve()
      })
    })

  async function follow(signal: AbortSignal) {
    /** How often in a row the deployment could not go on. */
    let losses = 0
    while (!signal.aborted) {
      if (losses > 0) await sleep(untilReturn(clock), backoff(losses - 1, STREAM_WAITS), signal)
      await listen(await synchronise(signal), () => (losses = 0), signal)
      losses += 1
    }
  }

  function begin() {
    const signal = visits(session.signal)
    set({ isRefused: false, readError: '' })
    follow(signal).catch(() => !signal.aborted && set({ isRefused: true, isFollowing: false }))
  }

  function apply(events: readonly WorkflowBuilderEvent[]) {
    const isText = events.every(({ type }) => type === 'assistant_chunk')
    const change = isText ? state.changeSoon : state.change
    change((before) => ({ ...before, ...addEvents(before, events) }))
    if (isText) return
    if (events.some(({ type }) => type === 'job_status')) statusCount += 1
    const failure = events.findLast(({ type }) => type === 'error')
    if (failure) {
      const { message } = failure.payload
      set({ error: String(message || 'Workflow Builder could not complete the request.') })
    }
    if (events.some(hasCleared)) forget()
    if (events.some(hasAnswered)) void readHistory()
    if (events.some(mayChangeDraft)) noteDraftChange()
  }

  /** The former conversation is over. */
  function forget() {
    histories.abort()
    newestMessage = 0
  }

  async function readHistory() {
    const signal = histories(session.signal)
    const { messages: before } = state.now()
    try {
      const history = await readPatiently(() => readMessages(newestMessage, signal), signal)
      state.change((now) => ({ ...now, ...withHistory(now, history, before) }))
    } catch {
      // The state tells the failure, or a newer history is on its way.
    }
  }

  /** Whoever presses Enter while the chat opens means it. */
  const hasOpened = () =>
    withTimeLimit(clock, OPEN_LIMIT_MS, () =>
      until(state.store, ({ isFollowing }) => isFollowing),
    ).then(
      () => true,
      () => {
        const readError = state.now().readError || STILL_LOADING
        set({ readError })
        return false
      },
    )

  /** One at a time. */
  async function run(act: () => Promise<void>): Promise<boolean> {
    if (state.now().isBusy) return false
    set({ isBusy: true, error: '' })
    try {
      await withTimeLimit(clock, CHANGE_LIMIT_MS, act, session.signal)
      return true
    } catch (failure) {
      if (!session.signal.aborted) set({ error: wordDeploymentFailure(failure) })
      return false
    } finally {
      set({ isBusy: false })
    }
  }

  /** An answer may be older than what the deployment has told meanwhile. */
  async function withStatus<Answer extends { status: string }>(ask: () => Promise<Answer>) {
    const before = statusCount
    const answer = await ask()
    if (statusCount === before) set({ jobStatus: answer.status })
    return answer
  }

  return {
    store: state.store,
    retry: begin,
    start() {
      begin()
      return () => {
        visits.abort()
        histories.abort()
        set({ isFollowing: false })
      }
    },
    clearError: () => set({ error: '' }),
    async send(text, idempotency_key) {
      const content = text.trim()
      if (!content || !(await hasOpened()) || isActiveStatus(state.now().jobStatus)) return false
      return run(async () => {
        const { message_id, sequence } = await withStatus(() =>
          api.send(id, { idempotency_key, content }),
        )
        const created_at = new Date(clock.now()).toISOString()
        const message = { id: message_id, sequence, role: 'user' as const, content, created_at }
        state.change((now) => ({ ...now, ...withMessage(now, message) }))
        noteDraftChange()
      })
    },
    async stop() {
      await run(async () => {
        await withStatus(async () => ({ status: await api.stop(id) }))
      })
    },
    clear: () =>
      run(async () => {
        const { last_event_seq } = await api.clear(id)
        // Whoever has written again since has a newer conversation.
        if (!log || log.cursor() > last_event_seq) return
        forget()
        set(EMPTY)
        log.moveTo(last_event_seq)
      }),
  }
}
