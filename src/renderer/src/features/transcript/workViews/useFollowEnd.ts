import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'

/** Closer than this, whoever scrolls down wants to see the end. */
const NEAR_END_PX = 60

/** What a hand, a wheel or a key sets in motion goes on for so long. */
const SCROLLS_ON_MS = 400
const SCROLLING = ['wheel', 'touchmove', 'keydown', 'pointerdown']

const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: Element): number =>
  scrollHeight - scrollTop - clientHeight

interface FollowedEnd {
  /** False while a button that leads there is of use. */
  isAtEnd: boolean
  scrollToEnd(): void
}

/**
 * Keeps the end of a transcript in view while it grows, until the user scrolls up; from the end on, it is
 * followed again. Another message is always shown. `fieldBelow` may grow while somebody writes in it,
 * which moves nothing.
 */
export function useFollowEnd(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  messageCount: number,
  fieldBelow?: () => HTMLElement | null,
): FollowedEnd {
  const isFollowing = useRef(true)
  const [isAtEnd, setIsAtEnd] = useState(true)

  const scrollToEnd = useCallback(() => {
    isFollowing.current = true
    scroller.current?.scrollTo({ top: scroller.current.scrollHeight })
  }, [scroller])

  useLayoutEffect(scrollToEnd, [scrollToEnd, messageCount])
  // Safari leaves the end while it lays out a message that takes the place of another, as if somebody had scrolled.
  useLayoutEffect(() => {
    if (isFollowing.current) scrollToEnd()
  })

  useEffect(() => {
    const element = scroller.current
    const inner = content.current
    if (!element || !inner) return
    let lastTop = element.scrollTop
    let movedAt = -Infinity
    let heights = { content: 0, field: 0 }
    const isWriting = () => {
      const field = fieldBelow?.()
      const before = heights
      heights = { content: element.scrollHeight, field: field?.offsetHeight ?? 0 }
      const hasGrown = heights.field !== before.field && heights.content === before.content
      return hasGrown && field === document.activeElement
    }
    const see = () => setIsAtEnd(isFollowing.current || distanceToEnd(element) <= NEAR_END_PX)
    const follow = () => {
      const isStill = isWriting()
      if (isFollowing.current && !isStill) scrollToEnd()
      if (isFollowing.current) lastTop = element.scrollTop
      see()
    }
    const onScroll = () => {
      const distance = distanceToEnd(element)
      // Work that folds away moves what is in view, too, also while a picture grows. Nobody has scrolled then.
      const isMoved =
        element.scrollHeight === heights.content || performance.now() - movedAt < SCROLLS_ON_MS
      const isUpwards = element.scrollTop < lastTop && isMoved
      lastTop = element.scrollTop
      if (distance <= 1) isFollowing.current = true
      else if (isUpwards) isFollowing.current = false
      else if (distance <= NEAR_END_PX) isFollowing.current = true
      see()
    }
    /** What somebody opens is read from its beginning, so it stays where it is. */
    const onToggle = ({ target }: MouseEvent) => {
      const toggle = target instanceof Element && target.closest('[aria-expanded][aria-controls]')
      if (!toggle) return
      const closes = toggle.getAttribute('aria-expanded') === 'true'
      isFollowing.current = closes && distanceToEnd(element) <= NEAR_END_PX
    }
    const onInput = () => {
      movedAt = performance.now()
    }
    const observer = new ResizeObserver(follow)
    observer.observe(element)
    observer.observe(inner)
    inner.addEventListener('click', onToggle, true)
    element.addEventListener('scroll', onScroll, { passive: true })
    for (const type of SCROLLING) element.addEventListener(type, onInput, { passive: true })
    return () => {
      observer.disconnect()
      inner.removeEventListener('click', onToggle, true)
      element.removeEventListener('scroll', onScroll)
      for (const type of SCROLLING) element.removeEventListener(type, onInput)
    }
  }, [scroller, content, scrollToEnd, fieldBelow])

  return { isAtEnd, scrollToEnd }
}
