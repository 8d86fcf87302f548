import { type RefObject, useLayoutEffect } from 'react'
import { nextFrame } from '../lib/nextFrame'
import { localValues } from '../lib/storedValues'

/** Rows and paragraphs arrive after their list or page. */
const MAX_FRAMES = 120
const PERSON = ['wheel', 'pointerdown', 'keydown'] as const

/** Where people had scrolled to. */
interface ScrollPlace {
  read(): number
  write(top: number): void
}

/**
 * Brings people back to where they had scrolled to, and remembers where they scroll. The element that
 * scrolls stands somewhere in the host; without a selector it is the host. Returns a function that ends it.
 */
export function keepScroll(host: HTMLElement, scroller: string, place: ScrollPlace): () => void {
  const isScroller = (element: Element) => (scroller ? element.matches(scroller) : element === host)
  const life = new AbortController()
  const wanted = place.read()
  let cancelFrame = () => {}
  let isReturning = wanted > 0

  function stay() {
    isReturning = false
    cancelFrame()
  }
  function goBack(frames: number) {
    const element = scroller ? host.querySelector(scroller) : host
    element?.scrollTo({ top: wanted })
    if (frames === 0 || (element && element.scrollTop >= wanted - 1)) return stay()
    cancelFrame = nextFrame(() => goBack(frames - 1))
  }
  if (isReturning) goBack(MAX_FRAMES)

  for (const name of PERSON)
    host.addEventListener(name, stay, { signal: life.signal, passive: true })
  host.addEventListener(
    'scroll',
    ({ target }) => {
      if (!isReturning && target instanceof Element && isScroller(target))
        place.write(target.scrollTop)
    },
    { signal: life.signal, capture: true, passive: true },
  )
  return () => {
    life.abort()
    cancelFrame()
  }
}

/** Kept also when the program is closed. */
export const storedScroll = (storageKey: string): ScrollPlace => ({
  read: () => Number(localValues.readText(storageKey)) || 0,
  write: (top) => localValues.writeText(storageKey, String(top)),
})

const places = new Map<string, number>()

/** For whoever goes on to lists of the same names that hold something else. */
export const forgetScroll = (): void => places.clear()

/** Whoever comes back to a page finds its list where they had left it. A list without a name begins anew. */
export function useKeptScroll(host: RefObject<HTMLElement | null>, name = '', scroller = '') {
  useLayoutEffect(() => {
    if (!host.current || !name) return
    return keepScroll(host.current, scroller, {
      read: () => places.get(name) ?? 0,
      write: (top) => void places.set(name, top),
    })
  }, [host, name, scroller])
}
