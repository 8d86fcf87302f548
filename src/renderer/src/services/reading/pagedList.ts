import { useEffect, useLayoutEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { latest } from '@shared/async/latest'
import type { Startable } from '@shared/startable'
import { sleep } from '@shared/time/clock'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { orSameAsBefore } from '@renderer/kit/lib/sameContent'
import { type PageMemory, recallFor } from './pageMemory'
import { errorOf, readUntilAnswered } from './readUntilAnswered'
import { type Connection, useConnection } from '../session/connection'

const TYPING_PAUSE_MS = 200

interface ListPage<Item> {
  items: readonly Item[]
  has_more?: boolean
  next_offset?: number | null
}

interface PageRequest {
  q: string
  offset: number
}

type LoadPage<Item> = (request: PageRequest) => Promise<ListPage<Item>>

interface PagedListState<Item> {
  readonly items: readonly Item[]
  /** What was searched for, and where the first of the items stands in all that was found. */
  readonly shown: PageRequest
  /** Where the next page begins; null at the end. */
  readonly nextOffset: number | null
  /** False until the deployment has answered for the first time. */
  readonly isAnswered: boolean
  readonly isLoading: boolean
  readonly error: Error | null
}

interface PagedListActions {
  /** Searches now, without waiting for the end of the typing. */
  search(query: string): void
  /** Shows the page that begins there in place of this one. */
  goTo(offset: number): void
  /** Adds the next page to what is shown. */
  loadMore(): void
  refresh(): void
}

export interface PagedList<Item> extends PagedListActions, Startable {
  readonly store: ReadableStore<PagedListState<Item>>
  configure(load: LoadPage<Item>): void
  searchSoon(query: string): void
}

interface PagedListHost extends Pick<Connection, 'session' | 'clock'> {
  readonly memory?: PageMemory
}

/**
 * A list that the deployment searches and hands out in pages. What is shown stays until there is something newer; a
 * read that fails is repeated by itself, and late answers are dropped.
 */
export function createPagedList<Item>(
  { session, clock, memory }: PagedListHost,
  idOf: (item: Item) => string,
  /** What is searched for from the start. */
  q = '',
  /** The name under which whoever comes back finds at once what was listed before. */
  remembered = '',
): PagedList<Item> {
  const nothing: PagedListState<Item> = {
    items: [],
    shown: { q: '', offset: 0 },
    nextOffset: null,
    isAnswered: false,
    isLoading: true,
    error: null,
  }
  const recalled = recallFor<PagedListState<Item>>(memory, remembered && `${remembered} ${q}`)
  const store = createStore<PagedListState<Item>>()(() => recalled.data ?? nothing)
  const attempts = latest()
  let load: LoadPage<Item> = () => Promise.resolve({ items: [], has_more: false })
  /** Of the memory, when the first of the items were read. */
  let revision = memory?.revision() ?? 0
  /** What the person wants to see: after a failure it is not yet what is shown. */
  let wanted: PageRequest = { q, offset: 0 }

  /** For whoever comes back: they begin with the first page of the list. */
  function keep() {
    const state = store.getState()
    if (!remembered || state.shown.offset > 0) return
    memory?.keep(`${remembered} ${state.shown.q}`, state, revision)
  }

  async function readPage(request: PageRequest, signal: AbortSignal) {
    const attempt = () =>
      load(request).catch((failure: unknown) => {
        const error = errorOf(failure)
        if (!signal.aborted)
          store.setState({ ...(recalled.isWithdrawnBy(error) && nothing), error })
        throw error
      })
    const { items, has_more, next_offset } = await readUntilAnswered(attempt, signal, clock)
    const next = (has_more && next_offset) || 0
    return { items, nextOffset: next > request.offset ? next : null }
  }

  /** Reads on from `offset` until there are as many items as before; those in `kept` stay in front. */
  async function read(request: PageRequest, kept: readonly Item[], atLeast: number, pauseMs = 0) {
    const signal = attempts(session.signal)
    const since = kept.length > 0 ? revision : (memory?.revision() ?? 0)
    store.setState({ isLoading: true })
    try {
      if (pauseMs > 0) await sleep(clock, pauseMs, signal)
      let items = kept
      let next: number | null = request.offset
      do {
        const page = await readPage({ ...request, offset: next }, signal)
        items = withoutDoubles([...items, ...page.items], idOf)
        next = page.nextOffset
      } while (next !== null && items.length < atLeast)
      store.setState(({ items: before }) => ({
        items: orSameAsBefore(items, before),
        shown: wanted,
        nextOffset: next,
        isAnswered: true,
        error: null,
      }))
      recalled.confirm()
      revision = since
      keep()
    } catch {
      // The state tells the failure, or nobody waits for the answer any more.
    }
    if (!signal.aborted) store.setState({ isLoading: false })
  }

  function show(request: PageRequest, pauseMs?: number) {
    wanted = request
    void read(request, [], 1, pauseMs)
  }

  const refresh = () => void read(wanted, [], store.getState().items.length)

  return {
    store,
    start() {
      refresh()
      return attempts.abort
    },
    configure: (next) => void (load = next),
    search: (q) => show({ q, offset: 0 }),
    searchSoon(q) {
      if (q !== wanted.q) show({ q, offset: 0 }, q.trim() ? TYPING_PAUSE_MS : 0)
    },
    goTo: (offset) => show({ ...wanted, offset: Math.max(0, offset) }),
    loadMore() {
      const { isLoading, items, nextOffset, shown } = store.getState()
      if (isLoading || nextOffset === null) return
      void read({ ...shown, offset: nextOffset }, items, 1)
    },
    refresh,
  }
}

function withoutDoubles<Item>(items: readonly Item[], idOf: (item: Item) => string): Item[] {
  const seen = new Set<string>()
  return items.filter((item) => !seen.has(idOf(item)) && seen.add(idOf(item)))
}

interface PagedListOptions<Item> {
  idOf(item: Item): string
  /** Searched for when the typing pauses. */
  query?: string
  /** WHAT is listed: with another key everything begins anew. */
  key?: string
  /** That it has CHANGED: it is read again, and stays on screen meanwhile. */
  revision?: string | number
  /** The name under which whoever comes back finds at once what was listed before. Never for secrets. */
  remembered?: string
}

/**
 * What a screen lists of its deployment, page by page:
 *
 *     const people = usePagedList((page) => api.listPeople(page), { idOf: ({ id }) => id, query })
 */
export function usePagedList<Item>(
  load: LoadPage<Item>,
  { idOf, query = '', key, revision, remembered }: PagedListOptions<Item>,
): PagedListState<Item> & PagedListActions {
  const connection = useConnection()
  if (!connection) throw new Error('Nobody is signed in.')
  const list = useMemo(
    () => createPagedList(connection, idOf, query, remembered),
    // oxlint-disable-next-line react/exhaustive-deps -- Another key begins anew.
    [connection, key],
  )
  useLayoutEffect(() => list.configure(load))
  useEffect(() => list.start(), [list, revision])
  useEffect(() => list.searchSoon(query), [list, query])
  const { search, goTo, loadMore, refresh } = list
  return { ...useStore(list.store), search, goTo, loadMore, refresh }
}
