import { latest } from '@shared/async/latest'
import type { Session } from '@shared/session'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { REASONING_EFFORTS, admittedEffort } from '@renderer/features/transcript'
import type { ReasoningEffort } from '@renderer/services/chatStream'
import { createChatClient } from '@renderer/services/loomwell/chats/client'
import type { WorkspacePorts } from '@renderer/services/workspacePorts'

export interface ReasoningEffortState {
  readonly reasoningEffort: ReasoningEffort
  /** What the deployment allows in the conversation on screen. */
  readonly allowedReasoningEfforts: readonly ReasoningEffort[]
  readonly reasoningCapabilitiesPending: boolean
}

/** How much thought the next answer gets. */
export interface ReasoningEffortController {
  readonly store: ReadableStore<ReasoningEffortState>
  setReasoningEffort(effort: ReasoningEffort): void
  /** Asks what is allowed in a conversation; null stands for a new one. */
  followConversation(conversationId: string | null): Promise<void>
}

/** A deployment that does not say what it allows gets whatever the person chooses. */
const UNRESTRICTED = {
  allowedReasoningEfforts: REASONING_EFFORTS,
  reasoningCapabilitiesPending: false,
}

export function createReasoningEffort({
  connection,
}: Pick<WorkspacePorts, 'connection'>): ReasoningEffortController {
  const store = createStore<ReasoningEffortState>(() => ({
    reasoningEffort: 'low',
    ...UNRESTRICTED,
  }))
  const asking = latest()
  let asked: { session?: Session; conversationId: string | null } = { conversationId: null }

  return {
    store,
    setReasoningEffort: (reasoningEffort) => store.setState({ reasoningEffort }),

    async followConversation(conversationId) {
      const current = connection()
      const session = current?.session
      if (session === asked.session && conversationId === asked.conversationId) return
      asked = { session, conversationId }
      asking.abort()
      if (!current) return store.setState(UNRESTRICTED)
      const signal = asking(current.session.signal)
      store.setState({ allowedReasoningEfforts: [], reasoningCapabilitiesPending: true })
      try {
        const client = createChatClient(current.transport)
        const { allowed_efforts } = await client.getChatReasoningCapabilities(conversationId)
        signal.throwIfAborted()
        const allowed = REASONING_EFFORTS.filter((effort) => allowed_efforts.includes(effort))
        store.setState(({ reasoningEffort }) => ({
          ...UNRESTRICTED,
          ...(allowed.length > 0 && { allowedReasoningEfforts: allowed }),
          reasoningEffort: admittedEffort(reasoningEffort, allowed),
        }))
      } catch {
        if (!signal.aborted) store.setState(UNRESTRICTED)
      }
    },
  }
}
