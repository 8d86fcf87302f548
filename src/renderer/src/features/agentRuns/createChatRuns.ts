import { latest } from '@shared/async/latest'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { nextOpening } from '@renderer/services/workspace/openingOrder'
import type { Connection } from '@renderer/services/session/connection'
import type { AgentRuns } from './agentRunsState'

/** What a window remembers of the sub-agents' panel of one chat. */
interface ChatRunsPanel {
  readonly isOpen: boolean
  readonly selectedRunId: string | null
  readonly showsCompleted: boolean
  /** When it was opened last, among all that opens beside the page. */
  readonly openedAs: number
}
const CLOSED: ChatRunsPanel = {
  isOpen: false,
  selectedRunId: null,
  showsCompleted: false,
  openedAs: 0,
}

interface Chat {
  connection: Connection
  conversationId: string
}

export interface ChatRunsState {
  readonly panel: ChatRunsPanel
  /** Those of the chat on screen as they were last listed, in the order in which they were sent out. */
  readonly runs: readonly AgentRun[]
  /** A person has just opened the panel, and goes on in it. */
  readonly takesFocus: boolean
  /** The panel shows all sub-agents in place of one. */
  readonly isListOpen: boolean
  /** Null while no chat is on screen, and until what follows them is loaded. */
  readonly agentRuns: AgentRuns | null
}

/** 0 while it is closed. Without a chosen agent the panel has nothing to show. */
export const runsOpenedAs = ({ panel }: ChatRunsState): number =>
  panel.isOpen && panel.selectedRunId !== null ? panel.openedAs : 0

/** The sub-agents of the chat on screen. */
export interface ChatRuns {
  readonly store: ReadableStore<ChatRunsState>
  /** Shows the work of a sub-agent beside the chat. */
  open(runId: string): void
  openList(): void
  close(): void
  showCompleted(isShown: boolean): void
  /** To be called with the chat on screen, null for none. */
  enter(chat: Chat | null): void
}

const NO_RUNS: readonly AgentRun[] = []
const NO_CHAT: ChatRunsState = {
  panel: CLOSED,
  runs: NO_RUNS,
  takesFocus: false,
  isListOpen: false,
  agentRuns: null,
}

export function createChatRuns(
  load = async () => (await import('./createAgentRuns')).createAgentRuns,
): ChatRuns {
  const store = createStore<ChatRunsState>(() => NO_CHAT)
  const panels = new Map<string, ChatRunsPanel>()
  /** Whoever comes back to a chat finds its answers as they were, without waiting. */
  const listed = new Map<string, readonly AgentRun[]>()
  const stays = latest()
  let chat: Chat | null = null
  let stopRuns = () => {}

  function change(part: Partial<ChatRunsPanel>) {
    if (!chat) return
    const panel = { ...store.getState().panel, ...part }
    panels.set(chat.conversationId, panel)
    store.setState({ panel })
  }

  /** On the web, what follows them may have to wait for the network. */
  async function follow(entered: Chat, signal: AbortSignal) {
    const createAgentRuns = await readUntilAnswered(load, signal, entered.connection.clock)
    const { selectedRunId } = store.getState().panel
    const agentRuns = createAgentRuns({ ...entered, selectedRunId })
    stopRuns = agentRuns.start()
    store.setState({ agentRuns })
    agentRuns.store.subscribe(({ runs, selectedRunId, isLoading, error }) => {
      if (chat !== entered) return
      if (runs) {
        listed.set(entered.conversationId, runs)
        store.setState({ runs })
      }
      const { selectedRunId: wanted } = store.getState().panel
      // A failure is read before.
      if (isLoading || error || selectedRunId === wanted) return
      // It could not be read before, or the deployment no longer has it.
      if (wanted && runs?.some(({ id }) => id === wanted)) agentRuns.select(wanted)
      else change({ selectedRunId })
    })
  }

  return {
    store,
    open(runId) {
      store.setState({ takesFocus: true, isListOpen: false })
      change({ isOpen: true, selectedRunId: runId, openedAs: nextOpening() })
      store.getState().agentRuns?.select(runId)
    },
    openList: () => store.setState({ isListOpen: true, takesFocus: true }),
    close: () => change({ isOpen: false }),
    showCompleted: (showsCompleted) => change({ showsCompleted }),
    enter(next) {
      stopRuns()
      chat = next
      store.setState({
        ...NO_CHAT,
        // On the way to another page and back they stay.
        runs: next ? (listed.get(next.conversationId) ?? NO_RUNS) : store.getState().runs,
        panel: panels.get(next?.conversationId ?? '') ?? CLOSED,
      })
      const signal = stays()
      if (next)
        follow(next, signal).catch((failure: unknown) => {
          if (!signal.aborted) console.error('Unable to follow the sub-agents of a chat.', failure)
        })
    },
  }
}
