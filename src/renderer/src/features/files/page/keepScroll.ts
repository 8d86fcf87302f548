import { nextFrame } from '@renderer/kit/lib/nextFrame'
import { localValues } from '@renderer/kit/lib/storedValues'

/** Rows and paragraphs arrive after their list or page. */
const MAX_FRAMES = 120
const PERSON = ['wheel', 'pointerdown', 'keydown'] as const

/**
 * Brings people back to where they had scrolled to, and remembers where they scroll. The element that
 * scrolls stands somewhere in the host. Returns a function that ends it.
 */
export function keepScroll(host: HTMLElement, scroller: string, storageKey: string): () => void {
  const life = new AbortController()
  const wanted = Number(localValues.readText(storageKey))
  let cancelFrame = () => {}
  let isReturning = Number.isFinite(wanted) && wanted > 0

  function stay() {
    isReturning = false
    cancelFrame()
  }
  function goBack(frames: number) {
    const element = host.querySelector(scroller)
    element?.scrollTo({ top: wanted })
    if (frames === 0 || (element && element.scrollTop >= wanted - 1)) return stay()
    cancelFrame = nextFrame(() => goBack(frames - 1))
  }
  if (isReturning) cancelFrame = nextFrame(() => goBack(MAX_FRAMES))

  for (const name of PERSON)
    host.addEventListener(name, stay, { signal: life.signal, passive: true })
  host.addEventListener(
    'scroll',
    ({ target }) => {
      if (isReturning || !(target instanceof Element) || !target.matches(scroller)) return
      localValues.writeText(storageKey, String(target.scrollTop))
    },
    { signal: life.signal, capture: true, passive: true },
  )
  return () => {
    life.abort()
    cancelFrame()
  }
}
