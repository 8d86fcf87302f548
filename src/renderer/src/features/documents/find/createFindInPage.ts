import { createStore } from 'zustand/vanilla'
import { type Clock, systemClock } from '@shared/time/clock'
import { type FindMatch, collectMatches } from './collectMatches'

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

  function show({ matches, activeIndex }: FindState) {
    const active = matches[activeIndex]
    // A long document has thousands: from one to the next, only the active one changes.
    if (matches !== store.getState().matches) highlight(HIGHLIGHT_ALL, matches)
    // Set last, it shows above the others.
    highlight(HIGHLIGHT_ACTIVE, active ? [active] : [])
    store.setState({ matches, activeIndex })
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

const HIGHLIGHT_ALL = 'lw-find'
const HIGHLIGHT_ACTIVE = 'lw-find-active'

/** Marks matches without touching the document. Some browsers cannot. */
function highlight(name: string, matches: readonly FindMatch[]) {
  if (typeof CSS === 'undefined' || !('highlights' in CSS) || typeof Highlight === 'undefined')
    return
  const ranges = matches.flatMap(rangeOf)
  CSS.highlights.delete(name)
  if (ranges.length > 0) CSS.highlights.set(name, new Highlight(...ranges))
}

function rangeOf({ node, start, end }: FindMatch): StaticRange[] {
  // The text may have become shorter since it was searched.
  if (end > node.length) return []
  return [
    new StaticRange({
      startContainer: node,
      startOffset: start,
      endContainer: node,
      endOffset: end,
    }),
  ]
}
