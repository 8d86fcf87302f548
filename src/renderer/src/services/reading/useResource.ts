import { useContext, useEffect, useLayoutEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { shallow } from 'zustand/shallow'
import { createStore } from 'zustand/vanilla'
import { latest } from '@shared/async/latest'
import type { Session } from '@shared/session'
import { type Clock, every, systemClock } from '@shared/time/clock'
import { onceSeen } from '@renderer/kit/lib/firstScreen'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { orSameAsBefore } from '@renderer/kit/lib/sameContent'
import { type PageMemory, recallFor } from './pageMemory'
import { errorOf, readUntilAnswered } from './readUntilAnswered'
import { type Connection, useConnection } from '../session/connection'
import { PlatformContext } from '../session/platform'

/**
 * Reads something of the deployment. While the network or the deployment is away, the read is repeated by
 * itself; so it is after any error that the caller throws. Only what the deployment refuses (4xx) and an
 * `InvalidAnswerError` stand until the next poll, `refresh()` or return of the window.
 */
export type Load<Data> = (signal: AbortSignal) => Promise<Data>

/** The time between two reads; null ends them. A function decides by the newest data, and waits for it. */
type PollMs<Data> = number | null | ((data: Data) => number | null)

export interface ResourceState<Data> {
  /** The newest answer. It stays while something is read again, and when that fails. */
  readonly data: Data | null
  /** Why the last read failed, to be worded by `failureMessage`; null again with the next answer. */
  readonly error: Error | null
  /** There is nothing to show yet: neither an answer nor a failure, or somebody has asked again after one. */
  readonly loading: boolean
  /**
   * Somebody has asked and waits, or nothing was answered yet: for buttons. False for polls, and while a failed read
   * is repeated.
   */
  readonly refreshing: boolean
}

export interface ResourceActions<Data> {
  /** Reads now, whatever is under way. Resolves with the first answer or failure, and never fails. */
  refresh(): Promise<void>
  /** Shows what the caller knows to be newest, for instance the answer to a save. */
  replace(data: Data): void
}

export interface Resource<Data> extends ResourceActions<Data> {
  readonly store: ReadableStore<ResourceState<Data>>
  /** Reads now, after each poll and when people come back to the page, until the returned function is called. */
  start(): () => void
  /** Takes effect with the next read. */
  configure(options: ResourceOptions<Data>): void
}

export interface ResourceOptions<Data> {
  /** Null while there is nothing to read. */
  load: Load<Data> | null
  pollMs?: PollMs<Data>
  /** For what never changes, such as a stored version: it is not read again when people come back. */
  isFixed?: boolean
  /**
   * The name under which whoever comes back finds at once what was shown before. It says all of what is read: the
   * page, its filters, an id. Never for secrets.
   */
  remembered?: string
}

/** Told to the document when settings no longer lie over the page: whatever was changed there is read again. */
export const PAGE_UNCOVERED = 'loomwell:page-uncovered'

/** What a resource needs of a connection. Without a session it lasts as long as it is started. */
interface ResourceHost {
  readonly clock: Clock
  readonly session?: Pick<Session, 'signal'>
  readonly memory?: PageMemory
}

/** The same as `useResource`, for controllers. */
export function createResource<Data>(
  { clock, session, memory }: ResourceHost,
  options: ResourceOptions<Data>,
): Resource<Data> {
  const recalled = recallFor<Data>(memory, options.remembered)
  let hasAnswer = recalled.data !== undefined
  const store = createStore<ResourceState<Data>>()(() => ({
    data: recalled.data ?? null,
    error: null,
    loading: !hasAnswer,
    refreshing: !hasAnswer,
  }))
  const attempts = latest()
  let current = options
  let isStarted = false
  /** "waiting": between the attempts of a read that is repeated. */
  let phase: 'resting' | 'asking' | 'waiting' = 'resting'
  let polledEvery: number | null = null
  let stopPolling = () => {}

  /** What changes nothing draws nothing anew. */
  function change(part: Partial<ResourceState<Data>>) {
    const before = store.getState()
    const now = { ...before, ...part }
    if (!shallow(before, now)) store.setState(now)
  }

  function show(answer: Partial<ResourceState<Data>>) {
    change({ ...answer, loading: false, refreshing: false })
    adjustPolling()
  }

  const showData = (data: Data) => {
    const before = store.getState().data
    hasAnswer = true
    recalled.confirm()
    show({ data: before === null ? data : orSameAsBefore(data, before), error: null })
  }

  function showFailure(failure: unknown) {
    const isWithdrawn = recalled.isWithdrawnBy(failure)
    if (isWithdrawn) hasAnswer = false
    show({ error: errorOf(failure), ...(isWithdrawn && { data: null }) })
  }

  /** To be called before a read: the returned function keeps what is shown after it. */
  function keeper() {
    const { remembered } = current
    const revision = memory?.revision() ?? 0
    return () => {
      if (remembered) memory?.keep(remembered, store.getState().data, revision)
    }
  }

  async function read(load: Load<Data>, signal: AbortSignal, onOutcome: () => void) {
    let keep = keeper()
    const attempt = async () => {
      phase = 'asking'
      keep = keeper()
      try {
        return await load(signal)
      } catch (failure) {
        if (!signal.aborted) {
          phase = 'waiting'
          showFailure(failure)
        }
        onOutcome()
        throw failure
      }
    }
    try {
      showData(await readUntilAnswered(attempt, signal, clock))
      keep()
    } catch {
      // The state tells the failure, or nobody waits for the answer any more.
    }
    if (!signal.aborted) phase = 'resting'
    onOutcome()
  }

  const readNow = () =>
    new Promise<void>((resolve) => {
      const signal = session ? attempts(session.signal) : attempts()
      if (current.load && !signal.aborted) void read(current.load, signal, resolve)
      else resolve()
    })

  function refresh() {
    const isAnswerable = current.load && !session?.signal.aborted
    if (isAnswerable)
      change({ refreshing: true, ...(!hasAnswer && { loading: true, error: null }) })
    return readNow()
  }

  function adjustPolling() {
    const { pollMs = null } = current
    const { data } = store.getState()
    const decided = typeof pollMs === 'function' ? data !== null && pollMs(data) : pollMs
    const wanted = isStarted && decided ? decided : null
    if (wanted === polledEvery) return
    stopPolling()
    polledEvery = wanted
    stopPolling = wanted === null ? () => {} : every(clock, wanted, poll)
  }

  const poll = () => {
    if (phase === 'resting' && !isPageHidden()) void readNow()
  }
  const readWhenSeen = () => {
    if (current.isFixed && hasAnswer && !store.getState().error) return
    if (phase !== 'asking' && !isPageHidden()) void readNow()
  }

  return {
    store,
    refresh,
    replace(data) {
      attempts.abort()
      phase = 'resting'
      showData(data)
      // Whoever has left may have changed it again since.
      if (isStarted) keeper()()
    },
    configure(next) {
      current = next
      adjustPolling()
    },
    start() {
      isStarted = true
      adjustPolling()
      // Nobody waits for what is there already.
      void (recalled.isUnconfirmed() ? readNow() : refresh())
      const page = pageOfWindow()
      const returns = ['visibilitychange', PAGE_UNCOVERED]
      for (const name of returns) page?.addEventListener(name, readWhenSeen)
      return () => {
        isStarted = false
        adjustPolling()
        attempts.abort()
        phase = 'resting'
        for (const name of returns) page?.removeEventListener(name, readWhenSeen)
      }
    },
  }
}

/** Absent where controllers run without a page. */
const pageOfWindow = () => (typeof document === 'undefined' ? null : document)
const isPageHidden = () => pageOfWindow()?.hidden ?? false

export interface UseResourceOptions<Data> extends Pick<
  ResourceOptions<Data>,
  'pollMs' | 'isFixed' | 'remembered'
> {
  /**
   * WHAT is read, for instance an id or a path. With another key everything begins anew, so that the data of
   * one record never stands under the name of another.
   */
  key?: string | number | null
  /** That it has CHANGED, for instance a count of events: it is read again, and the data stay meanwhile. */
  revision?: string | number | boolean | null
  /** For what stands above the pages, where `useConnection()` has none yet. */
  connection?: Connection | null
}

const NOTHING = { data: null, error: null, loading: false, refreshing: false } as const

/**
 * What a screen shows of its deployment: read when the screen opens, until it is answered, and again whenever
 * people come back to the window, or from settings that lay over the page. Late answers are dropped, and another
 * session begins anew.
 *
 * `load` may be written in place: only `key` and `revision` decide when it is called. It is null while there
 * is nothing to read, for instance because nobody is signed in or nothing is selected.
 *
 *     const { data, error, loading, refresh } = useResource(
 *       connection && ((signal) => readSchedule(connection.transport, id, signal)),
 *       { key: id, pollMs: ({ status }) => (status === 'running' ? 2000 : null) },
 *     )
 *     if (loading) return <Loading />
 *     return <>
 *       {error && <Notice>{failureMessage(error, 'The schedule could not be read.')}</Notice>}
 *       {data && <Schedule {...data} />}
 *     </>
 *
 * Show `error` beside `data`, not in its place: the data are still the newest that anyone knows.
 */
export function useResource<Data>(
  load: Load<Data> | null,
  { key, revision, pollMs, isFixed, remembered, ...options }: UseResourceOptions<Data> = {},
): ResourceState<Data> & ResourceActions<Data> {
  const ownConnection = useConnection()
  const { connection = ownConnection } = options
  const platform = useContext(PlatformContext)
  const hasLoad = load !== null
  const resource = useMemo(() => {
    const host = connection ?? { clock: platform?.clock ?? systemClock }
    return createResource<Data>(host, { load: null, remembered })
    // oxlint-disable-next-line react/exhaustive-deps -- Another key begins anew.
  }, [connection, platform, key, hasLoad])
  const state = useStore(resource.store)

  useLayoutEffect(() => {
    resource.configure({ load, pollMs, isFixed, remembered })
  })
  useEffect(() => (hasLoad ? onceSeen(resource.start) : undefined), [resource, hasLoad, revision])

  const { refresh, replace } = resource
  return { ...(hasLoad ? state : NOTHING), refresh, replace }
}
