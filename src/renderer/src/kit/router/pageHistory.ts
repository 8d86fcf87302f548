import { uniqueId } from '@shared/ids/uniqueId'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '../lib/readableStore'

/** One visit of a page. */
export interface PageLocation {
  readonly pathname: string
  /** With its "?", or empty. */
  readonly search: string
  /** Whoever comes back to a visit finds the same key. */
  readonly key: string
  /** What the page from before has left for this one. */
  readonly state: Readonly<Record<string, unknown>> | null
}

export interface NavigateOptions {
  /** Nobody comes back to the page from before. By default, that is so only where the address stays the same. */
  replace?: boolean
  state?: PageLocation['state']
  /** For what an answer leads to: whoever has opened settings since stays there until they close them. */
  behindSettings?: boolean
}

/** Goes to an address, or so many pages back or forward. */
export type Navigate = (to: string | number, options?: NavigateOptions) => void

/** The pages that a window has shown. */
export interface PageHistory {
  readonly store: ReadableStore<PageLocation>
  readonly navigate: Navigate
  /** For a link that can also be copied, or opened elsewhere. */
  hrefOf(address: string): string
  /** The same for the page alone, which settings may lie over: it stays there then, or leads elsewhere behind them. */
  readonly page: PageHistory
}

type Visit = Pick<PageLocation, 'key' | 'state'>

const FIRST_VISIT: Visit = { key: 'default', state: null }

function locationAt(address: string, { key, state }: Visit): PageLocation {
  const [, path = '', search = ''] = /^\/*([^?#]*)(\?[^#]+)?/.exec(address) ?? []
  return { pathname: `/${path.replace(/\/+$/, '')}`, search, key, state }
}

/** A browser changes only what is on top, so it learns where a page has led behind settings once they are closed. */
function withPage({ navigate: visit, ...rest }: Omit<PageHistory, 'page'>): PageHistory {
  const whole = {
    ...rest,
    navigate(to: string | number, options: NavigateOptions = {}) {
      const { pathname, search } = rest.store.getState()
      // Nobody goes back to where they are, unless the page has something else to show there.
      visit(to, { ...options, replace: options.replace ?? to === pathname + search })
    },
  }
  let left = whole.store.getState()
  let visits: (() => void)[] = []
  const store = createStore(() => left)
  const isCovered = () => whole.store.getState().state?.settingsReturnKey === left.key

  whole.store.subscribe((shown) => {
    if (isCovered()) return
    // Whoever has gone elsewhere from the settings stays there.
    const missed = shown.key === left.key ? visits : []
    left = shown
    visits = []
    store.setState(shown, true)
    for (const visit of missed) visit()
  })
  const page: PageHistory = {
    ...whole,
    store,
    navigate(to, options) {
      if (!isCovered() || typeof to === 'number') return whole.navigate(to, options)
      visits.push(() => whole.navigate(to, options))
      store.setState(locationAt(to, { key: uniqueId(), state: options?.state ?? null }), true)
    },
    get page() {
      return page
    },
  }
  const navigate: Navigate = (to, options) =>
    (options?.behindSettings ? page : whole).navigate(to, options)
  return { ...whole, navigate, page }
}

/** In a program's window, whose pages come from files, the address stands after the "#". */
export function createBrowserHistory(isInHash: boolean): PageHistory {
  const mark = isInHash ? '#' : ''
  function shown(): PageLocation {
    const { hash, pathname, search } = window.location
    const visit = window.history.state as Partial<Visit> | null
    return locationAt(isInHash ? hash.slice(1) : pathname + search, { ...FIRST_VISIT, ...visit })
  }
  const store = createStore(shown)
  const readAgain = () => store.setState(shown(), true)
  window.addEventListener('popstate', readAgain)

  return withPage({
    store,
    navigate(to, { replace = false, state = null } = {}) {
      if (typeof to === 'number') return window.history.go(to)
      const visit: Visit = { key: uniqueId(), state }
      const { pathname, search } = locationAt(to, visit)
      const url = mark + pathname + search
      if (replace) window.history.replaceState(visit, '', url)
      else window.history.pushState(visit, '', url)
      readAgain()
    },
    hrefOf: (address) => mark + address,
  })
}

/** For a window that has no address of its own. */
export function createMemoryHistory(address = '/'): PageHistory {
  const store = createStore(() => locationAt(address, FIRST_VISIT))
  const visits = [store.getState()]
  let at = 0
  return withPage({
    store,
    navigate(to, { replace = false, state = null } = {}) {
      if (typeof to === 'string') {
        if (!replace) visits.length = ++at
        visits[at] = locationAt(to, { key: uniqueId(), state })
      } else if (visits[at + to]) at += to
      const shown = visits[at]
      if (shown) store.setState(shown, true)
    },
    hrefOf: (address) => address,
  })
}
