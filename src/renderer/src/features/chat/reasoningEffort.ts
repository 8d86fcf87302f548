import { latest } from '@shared/async/latest'
import { withTimeLimit } from '@shared/async/timeLimit'
import type { Session } from '@shared/session'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { type StoredValues, localValues } from '@renderer/kit/lib/storedValues'
import { until } from '@renderer/kit/lib/until'
import { createEventBus } from '@renderer/kit/lib/eventBus'
import { REASONING_EFFORTS, type ReasoningEffort } from '@renderer/services/chatStream'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'

interface ReasoningEffortState {
  readonly reasoningEffort: ReasoningEffort
  /** What the deployment allows in the conversation on screen. */
  readonly allowedReasoningEfforts: readonly ReasoningEffort[]
  readonly reasoningCapabilitiesPending: boolean
}

/** How much thought the next answer gets. */
export interface ReasoningEffortController {
  readonly store: ReadableStore<ReasoningEffortState>
  /** Holds for the windows to come, too. */
  setReasoningEffort(effort: ReasoningEffort): void
  /** Hears what the person chooses, not what a conversation rules out. Returns a function that ends this. */
  onChosen(listener: (effort: ReasoningEffort) => void): () => void
  /** Asks what is allowed in a conversation; null stands for a new one. */
  followConversation(conversationId: string | null): Promise<void>
  /** The effort for the next turn, once it is known what the deployment allows there. */
  effortFor(conversationId: string | null, signal: AbortSignal): Promise<ReasoningEffort>
}

/** How long a turn waits for that before it begins with what the person chose. */
const CAPABILITY_WAIT_MS = 10_000

/** A deployment that does not say what it allows gets whatever the person chooses. */
const UNRESTRICTED = {
  allowedReasoningEfforts: REASONING_EFFORTS,
  reasoningCapabilitiesPending: false,
}

const CHOSEN_EFFORT_KEY = 'loomwell.chat.reasoningEffort'

/** Nobody can choose to have no reasoning at all; that is for deployments which allow nothing else. */
function storedEffort(values: StoredValues): ReasoningEffort {
  const stored = values.readText(CHOSEN_EFFORT_KEY)
  return REASONING_EFFORTS.find((effort) => effort === stored && effort !== 'none') ?? 'low'
}

/** What remains of a choice that is not allowed: "high" where it can be had, else the most there is. */
function admittedEffort(
  effort: ReasoningEffort,
  allowed: readonly ReasoningEffort[],
): ReasoningEffort {
  if (allowed.includes(effort)) return effort
  return allowed.includes('high') ? 'high' : (allowed.at(-1) ?? effort)
}

interface ReasoningEffortPorts extends Pick<WorkspacePorts, 'connection'> {
  values?: StoredValues
}

export function createReasoningEffort({
  connection,
  values = localValues,
}: ReasoningEffortPorts): ReasoningEffortController {
  let chosen = storedEffort(values)
  const store = createStore<ReasoningEffortState>(() => ({
    reasoningEffort: chosen,
    ...UNRESTRICTED,
  }))
  const choices = createEventBus<ReasoningEffort>('reasoning-effort')
  const asking = latest()
  let asked: { session?: Session; conversationId: string | null } = { conversationId: null }

  return {
    store,
    onChosen: choices.listen,

    setReasoningEffort(reasoningEffort) {
      chosen = reasoningEffort
      values.writeText(CHOSEN_EFFORT_KEY, reasoningEffort)
      if (reasoningEffort === store.getState().reasoningEffort) return
      store.setState({ reasoningEffort })
      choices.dispatch(reasoningEffort)
    },

    async effortFor(conversationId, signal) {
      const isKnown = until(
        store,
        ({ reasoningCapabilitiesPending }) => !reasoningCapabilitiesPending,
      )
      const clock = connection()?.clock
      if (clock && conversationId === asked.conversationId)
        await withTimeLimit(clock, CAPABILITY_WAIT_MS, () => isKnown, signal).catch(() =>
          signal.throwIfAborted(),
        )
      const { reasoningEffort, allowedReasoningEfforts } = store.getState()
      return admittedEffort(reasoningEffort, allowedReasoningEfforts)
    },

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
        store.setState({
          ...UNRESTRICTED,
          ...(allowed.length > 0 && { allowedReasoningEfforts: allowed }),
          reasoningEffort: admittedEffort(chosen, allowed),
        })
      } catch {
        if (!signal.aborted) store.setState({ ...UNRESTRICTED, reasoningEffort: chosen })
      }
    },
  }
}
