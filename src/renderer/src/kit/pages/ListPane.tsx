import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { recoverFocus } from '../controls/recoverFocus'
import { itemReachedBy } from '../controls/rovingFocus'
import { nextFrame } from '../lib/nextFrame'
import { useKeptScroll } from './keepScroll'

/** What opens an entry of the list. `ListItemCard` has it by itself; other entries carry `data-list-entry`. */
const ENTRY = '[data-list-entry]:not(:disabled)'

const entriesOf = (pane: Element | null) => [...(pane?.querySelectorAll<HTMLElement>(ENTRY) ?? [])]

interface ListPaneProps {
  className: string
  /** Under which it keeps its place for whoever comes back. */
  name?: string
  /** What scrolls in it, if not the whole pane. */
  scroller?: string
  children: ReactNode
}

/**
 * The list beside a detail or a preview. The arrow keys go from one entry to the next, and an entry that is removed
 * leaves the focus to another one.
 */
export function ListPane({ className, name, scroller, children }: ListPaneProps) {
  const pane = useRef<HTMLElement>(null)
  useKeptScroll(pane, name, scroller)
  useFocusAfterRemoval(pane)

  function moveFocus(event: KeyboardEvent<HTMLElement>) {
    const { target } = event
    if (!(target instanceof HTMLElement) || !target.matches(ENTRY)) return
    const next = itemReachedBy(event, entriesOf(pane.current), target, 'vertical')
    if (!next) return
    event.preventDefault()
    next.focus()
    next.scrollIntoView({ block: 'nearest' })
  }

  return (
    <section ref={pane} className={className} onKeyDown={moveFocus}>
      {children}
    </section>
  )
}

/** The focus goes to what is shown instead, else to the entry in the same place, else to a tool of the list. */
function useFocusAfterRemoval(pane: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const list = pane.current
    if (!list) return
    let focused: { element: Element; index: number } | null = null
    let cancel: (() => void) | undefined

    function remember({ target }: FocusEvent) {
      if (!(target instanceof Element)) return
      const isBefore = (entry: Element) =>
        entry.contains(target) ||
        entry.compareDocumentPosition(target) === Node.DOCUMENT_POSITION_FOLLOWING
      const entries = entriesOf(list)
      const last = entries.findLastIndex(isBefore)
      const row = target.closest('article')
      // Some rows have controls, but nothing that opens them.
      const hasNoEntry = row && !entries.some((entry) => row.contains(entry))
      focused = { element: target, index: hasNoEntry ? last + 1 : last }
    }
    const observer = new MutationObserver(() => {
      if (!focused || focused.element.isConnected) return
      const { index } = focused
      focused = null
      // What is shown instead is chosen once the list has changed.
      cancel = nextFrame(() => {
        const entries = entriesOf(list)
        const shown = entries.find((entry) => entry.matches('[aria-current]'))
        recoverFocus(
          shown ?? entries[Math.min(index, entries.length - 1)] ?? list.querySelector('button'),
        )
      })
    })

    list.addEventListener('focusin', remember)
    observer.observe(list, { childList: true, subtree: true })
    return () => {
      list.removeEventListener('focusin', remember)
      observer.disconnect()
      cancel?.()
    }
  }, [pane])
}
