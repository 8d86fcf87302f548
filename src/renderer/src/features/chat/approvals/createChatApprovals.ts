import { latest } from '@shared/async/latest'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { ApproveMode } from '@renderer/services/chatStream'
import type { ChatApproveStatus } from '@renderer/services/loomwell/chats/approvals'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import {
  askedProposalIds,
  canAutoReview,
  type ChatApprovalState,
  NOTHING_KNOWN,
  waitingIn,
} from './approvalState'
import type { ApprovedChats } from './approvedChats'
import { followRunsOf } from './followRunsOf'

/** What agents of the chat on screen may do, and what they wait for. */
export interface ChatApprovals {
  readonly store: ReadableStore<ChatApprovalState>
  /** Keeps up with the chat on screen until the returned function is called. */
  start(): () => void
  /** Fails when the deployment did not change it. The mode that it confirms is the one that is shown. */
  changeMode(mode: ApproveMode): Promise<void>
  /** Sends a decision about something that is on offer. Fails unless the deployment has it. */
  decide(id: string, send: SendDecision): Promise<void>
}

/** Makes the request that decides it. */
type SendDecision = (transport: LoomwellTransport, snapshot: ChatApproveStatus) => Promise<unknown>

interface ApprovalPorts extends Pick<WorkspacePorts, 'connection'> {
  chat: ApprovedChats
}

/** The chat whose approvals are shown, and whatever may have changed them. */
interface Subject {
  connection: Connection | null
  key: string
  conversationId: string | null
  isRunning: boolean
  askedIds: readonly string[]
  occasion: string
}

export function createChatApprovals({ connection, chat }: ApprovalPorts): ChatApprovals {
  const store = createStore<ChatApprovalState>(() => NOTHING_KNOWN)
  const reading = latest()
  /** Confirmed by the deployment; an answer that was on its way may still list them. */
  const decided = new Set<string>()
  /** The conversations in which a decision or a change of mode is on its way. */
  const busy: string[] = []
  let subject: Subject | null = null
  /** Brings what the last command has changed. */
  let rereading: Promise<void> | undefined
  const followRuns = followRunsOf(() => void read())

  function currentSubject(): Subject {
    const { key, conversationId, status, messages } = chat.current()
    const last = messages.at(-1)
    const isWaiting = last?.kind === 'live' && last.state === 'waiting'
    const askedIds = askedProposalIds(messages)
    const occasion = [status, isWaiting, ...askedIds].join()
    const isRunning = status === 'streaming'
    return { connection: connection(), key, conversationId, isRunning, askedIds, occasion }
  }

  function keepUp() {
    const before = subject
    subject = currentSubject()
    const { askedIds, conversationId } = subject
    followRuns(subject)
    const isSameChat =
      before?.connection === subject.connection &&
      before.key === subject.key &&
      before.conversationId === subject.conversationId
    if (isSameChat && before.occasion === subject.occasion) return
    // What another chat was asked must not arrive in this one.
    if (!isSameChat) reading.abort()
    store.setState({ ...(!isSameChat && NOTHING_KNOWN), conversationId, askedIds })
    void read()
  }

  /** What is shown stays until the answer is there. */
  async function read() {
    const { connection: current, conversationId, key } = subject ?? {}
    if (!current || !key || (conversationId && busy.includes(conversationId))) return
    const signal = reading(current.session.signal)
    const client = createChatClient(current.transport)
    const ask = <T>(answer: () => Promise<T>) => readUntilAnswered(answer, signal, current.clock)
    try {
      if (!conversationId)
        return store.setState({ autoReview: await ask(client.getAutoReviewStatus) })
      const snapshot = await ask(() => client.getChatApproveStatus(conversationId, signal))
      receive(key, conversationId, snapshot)
    } catch {
      // Refused: what is known stays, and the next occasion asks again.
    }
  }

  function receive(key: string, conversationId: string, snapshot: ChatApproveStatus) {
    chat.setApproveMode(key, snapshot.approve_mode)
    store.setState({
      snapshot,
      autoReview: snapshot.auto_review,
      ...waitingIn(snapshot, conversationId, decided),
    })
  }

  const isShown = (conversationId: string) => subject?.conversationId === conversationId

  /** Runs a command, then reads once what has become of it and of those that were sent beside it. */
  async function command<T>(conversationId: string, send: () => Promise<T>): Promise<T> {
    reading.abort()
    busy.push(conversationId)
    try {
      return await send()
    } finally {
      busy.splice(busy.indexOf(conversationId), 1)
      rereading = isShown(conversationId) ? read() : undefined
    }
  }

  return {
    store,
    start() {
      keepUp()
      const leave = chat.onChange(keepUp)
      return () => {
        leave()
        followRuns(null)
        reading.abort()
        subject = null
      }
    },

    async changeMode(mode) {
      const { autoReview, snapshot, isChangingMode } = store.getState()
      const { connection: current, conversationId, key } = subject ?? {}
      if (!current || !key || (mode === 'auto_review' && !canAutoReview(autoReview))) return
      if (!conversationId) return chat.setApproveMode(key, mode)
      if (!snapshot?.switching_available || isChangingMode) return
      // What was asked under the old mode may be decided already.
      store.setState({ snapshot: null, proposals: [], approvals: [], isChangingMode: true })
      try {
        await command(conversationId, () =>
          createChatClient(current.transport).updateChatConversationApproveMode(
            conversationId,
            {
              approveMode: mode,
              expectedPolicyGeneration: snapshot.approval_policy_generation,
            },
            current.session.signal,
          ),
        )
        await rereading
      } catch (failure) {
        if (isShown(conversationId))
          store.setState({ snapshot, ...waitingIn(snapshot, conversationId, decided) })
        throw failure
      } finally {
        if (isShown(conversationId)) store.setState({ isChangingMode: false })
      }
    },

    async decide(id, send) {
      const { snapshot, proposals, approvals, isChangingMode } = store.getState()
      const { connection: current, conversationId } = subject ?? {}
      const isOffered = [...proposals, ...approvals].some((each) => each.id === id)
      if (!current || !conversationId || !snapshot || !isOffered || isChangingMode)
        throw new Error('This can no longer be decided here.')
      await command(conversationId, () => send(current.transport, snapshot))
      decided.add(id)
      // Another chat may be on screen by now; what it offers is its own.
      if (!isShown(conversationId)) return
      store.setState((state) =>
        state.snapshot ? waitingIn(state.snapshot, conversationId, decided) : state,
      )
    },
  }
}
