import { latest } from '@shared/async/latest'
import type { Session } from '@shared/session'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { wordBlueprintFailure } from '@renderer/services/loomwell/blueprints/blueprintFailures'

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

/** Reads whenever somebody asks for it: after a failure they decide about the next attempt. */
export function createReading<Data>({ signal: ended }: Pick<Session, 'signal'>): Reading<Data> {
  const nothing = { data: null, isLoading: false, error: '' }
  const store = createStore<ReadingState<Data>>()(() => nothing)
  const attempts = latest()
  return {
    store,
    async read(load) {
      const signal = attempts(ended)
      store.setState({ isLoading: true, error: '' })
      try {
        const data = await load(signal)
        if (!signal.aborted) store.setState({ data, isLoading: false })
      } catch (failure) {
        if (signal.aborted) return
        store.setState({ isLoading: false, error: wordBlueprintFailure(failure) })
      }
    },
    forget() {
      attempts.abort()
      store.setState(nothing)
    },
  }
}
