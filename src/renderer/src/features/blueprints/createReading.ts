import { latest } from '@shared/async/latest'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { wordBlueprintFailure } from '@renderer/services/loomwell/blueprints/blueprintFailures'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'

interface ReadingState<Data> {
  /** The newest answer. It stays while something newer is on its way. */
  readonly data: Data | null
  readonly isLoading: boolean
  /** Why the last attempt failed, in words; empty otherwise. */
  readonly error: string
}

export interface Reading<Data> {
  readonly store: ReadableStore<ReadingState<Data>>
  /** The newest attempt counts; late answers of earlier ones are dropped. */
  read(load: (signal: AbortSignal) => Promise<Data>): Promise<void>
  forget(): void
}

/** Reads whenever somebody asks for it, and then until it is answered. */
export function createReading<Data>({
  session,
  clock,
}: Pick<Connection, 'session' | 'clock'>): Reading<Data> {
  const nothing = { data: null, isLoading: false, error: '' }
  const store = createStore<ReadingState<Data>>()(() => nothing)
  const attempts = latest()
  return {
    store,
    async read(load) {
      const signal = attempts(session.signal)
      store.setState({ isLoading: true, error: '' })
      async function attempt() {
        try {
          return await load(signal)
        } catch (failure) {
          const error = wordBlueprintFailure(failure)
          if (!signal.aborted) store.setState({ isLoading: false, error })
          throw failure
        }
      }
      try {
        const data = await readUntilAnswered(attempt, signal, clock)
        store.setState({ data, isLoading: false, error: '' })
      } catch {
        // The state tells the failure, or nobody waits for the answer any more.
      }
    },
    forget() {
      attempts.abort()
      store.setState(nothing)
    },
  }
}
