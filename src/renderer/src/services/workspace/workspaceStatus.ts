import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'

interface WorkspaceStatusState {
  /** How many operations people wait for. */
  readonly pending: number
  /** The one line that says what went wrong; empty when nothing did. */
  readonly error: string
}

/** What the whole window tells of the work that is done for its person. */
export interface WorkspaceStatus {
  readonly store: ReadableStore<WorkspaceStatusState>
  whileBusy<T>(run: () => Promise<T>): Promise<T>
  /** Returns a function that takes the line back, unless another one stands there by then. */
  showError(message: string): () => void
  clearError(): void
}

export function createWorkspaceStatus(): WorkspaceStatus {
  const store = createStore<WorkspaceStatusState>(() => ({ pending: 0, error: '' }))
  const addPending = (change: number) =>
    store.setState(({ pending }) => ({ pending: pending + change }))
  let latest = {}

  return {
    store,
    async whileBusy(run) {
      addPending(1)
      try {
        return await run()
      } finally {
        addPending(-1)
      }
    },
    showError(error) {
      const shown = (latest = {})
      store.setState({ error })
      return () => {
        if (shown === latest) store.setState({ error: '' })
      }
    },
    clearError() {
      latest = {}
      store.setState({ error: '' })
    },
  }
}
