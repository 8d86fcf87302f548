import { type Clock, systemClock } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import { collectMatches, type FindMatch } from './collectMatches'
import { showHighlights } from './highlights'

const QUIET_MS = 120

interface FindState {
  matches: readonly FindMatch[]
  activeIndex: number
}

const NOTHING: FindState = { matches: [], activeIndex: 0 }

export type FindInPage = ReturnType<typeof createFindInPage>

/** Finds a text in what is drawn below an element, and again whenever that changes. */
export function createFindInPage(clock: Clock = systemClock) {
  const store = createStore<FindState>()(() => NOTHING)

  function show(state: FindState) {
    const active = state.matches[state.activeIndex]
    store.setState(state)
    showHighlights(state.matches, active)
    active?.node.parentElement?.scrollIntoView({ block: 'center', inline: 'nearest' })
  }

  function step(by: number) {
    const { matches, activeIndex } = store.getState()
    if (matches.length === 0) return
    show({ matches, activeIndex: (activeIndex + by + matches.length) % matches.length })
  }

  return {
    store,
    next: () => step(1),
    previous: () => step(-1),

    /** Starts at the first match. Returns a function that ends the search and takes back its marks. */
    search(root: Element, query: string): () => void {
      if (!query) return () => {}
      show({ matches: collectMatches(root, query), activeIndex: 0 })

      let cancel = () => {}
      const observer = new MutationObserver((changes) => {
        if (changes.every(({ target }) => isInFindBar(target))) return
        cancel()
        cancel = clock.after(QUIET_MS, () => {
          const matches = collectMatches(root, query)
          const last = Math.max(matches.length - 1, 0)
          show({ matches, activeIndex: Math.min(store.getState().activeIndex, last) })
        })
      })
      observer.observe(root, { childList: true, characterData: true, subtree: true })
      return () => {
        cancel()
        observer.disconnect()
        show(NOTHING)
      }
    },
  }
}

const isInFindBar = (node: Node) =>
  Boolean((node instanceof Element ? node : node.parentElement)?.closest('.document-find-bar'))
