import { useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { latest } from '@shared/async/latest'
import { type Clock, every } from '@shared/time/clock'
import { readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePlatform } from '@renderer/services/session/platform'

const POLL_MS = 2000

interface ResourceState<Data> {
  /** The last one that was confirmed: a failure does not take it away. */
  readonly data: Data | null
  readonly error: string
  /** There is nothing to show yet. */
  readonly loading: boolean
  readonly refreshing: boolean
}

export interface WorkflowResource<Data> extends ResourceState<Data> {
  /** Resolves once it was read, or could not be. */
  refresh(): Promise<void>
  /** Takes what the caller has confirmed itself. */
  replace(data: Data): void
}

type Load<Data> = (signal: AbortSignal) => Promise<Data>

function createResource<Data>(clock: Clock) {
  const store = createStore<ResourceState<Data>>()(() => ({
    data: null,
    error: '',
    loading: true,
    refreshing: false,
  }))
  const reading = latest()
  const show = (change: Partial<ResourceState<Data>>) =>
    store.setState({ ...change, loading: false, refreshing: false })

  return {
    store,
    close: reading.abort,
    /** Resolves with the first answer or failure. A deployment that is away is waited for all the same. */
    read: (load: Load<Data>) =>
      new Promise<void>((settle) => {
        const signal = reading()
        store.setState(({ data }) => ({ loading: data === null, refreshing: true }))
        async function attempt() {
          try {
            return await load(signal)
          } catch (failure) {
            if (!signal.aborted) show({ error: formatLoomwellError(failure) })
            settle()
            throw failure
          }
        }
        readUntilAnswered(attempt, signal, clock)
          .then((data) => show({ data, error: '' }))
          .catch(() => {
            // It has been told, or nobody waits for it any more.
          })
          .finally(settle)
      }),
    replace(data: Data) {
      reading.abort()
      show({ data, error: '' })
    },
  }
}

/**
 * What a view of the workflow area shows: read when it opens, whenever the window comes back into view, and
 * every other second while `poll` wants it. A view of something else is opened anew.
 */
export function useWorkflowResource<Data>(
  load: Load<Data>,
  poll: boolean | ((data: Data) => boolean) = false,
): WorkflowResource<Data> {
  const { clock }: { clock: Clock } = usePlatform()
  const resource = useMemo(() => createResource<Data>(clock), [clock])
  const state = useStore(resource.store)
  const read = useEffectEvent(() => resource.read(load))
  const isPolled = useEffectEvent(() => {
    const { data } = resource.store.getState()
    return typeof poll === 'function' ? data !== null && poll(data) : poll
  })

  useEffect(() => {
    const readWhenSeen = () => {
      if (!document.hidden && !resource.store.getState().refreshing) void read()
    }
    void read()
    const stop = every(clock, POLL_MS, () => {
      if (isPolled()) readWhenSeen()
    })
    document.addEventListener('visibilitychange', readWhenSeen)
    return () => {
      stop()
      document.removeEventListener('visibilitychange', readWhenSeen)
      resource.close()
    }
  }, [resource, clock])

  return { ...state, refresh: () => resource.read(load), replace: resource.replace }
}
