import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'

/** Closer than this, whoever scrolls down wants to see the end. */
const NEAR_END_PX = 60

const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: Element): number =>
  scrollHeight - scrollTop - clientHeight

interface FollowedEnd {
  /** False while a button that leads there is of use. */
  isAtEnd: boolean
  scrollToEnd(): void
}

/**
 * Keeps the end of a transcript in view while it grows, until the user scrolls up; from the end on, it is
 * followed again. Another message is always shown.
 */
export function useFollowEnd(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  messageCount: number,
): FollowedEnd {
  const isFollowing = useRef(true)
  const [isAtEnd, setIsAtEnd] = useState(true)

  const scrollToEnd = useCallback(() => {
    isFollowing.current = true
    scroller.current?.scrollTo({ top: scroller.current.scrollHeight })
  }, [scroller])

  useLayoutEffect(scrollToEnd, [scrollToEnd, messageCount])

  useEffect(() => {
    const element = scroller.current
    if (!element || !content.current) return
    let lastTop = element.scrollTop
    const see = () => setIsAtEnd(isFollowing.current || distanceToEnd(element) <= NEAR_END_PX)
    const follow = () => {
      if (isFollowing.current) scrollToEnd()
      see()
    }
    const onScroll = () => {
      const distance = distanceToEnd(element)
      const isUpwards = element.scrollTop < lastTop
      lastTop = element.scrollTop
      if (distance <= 1) isFollowing.current = true
      else if (isUpwards) isFollowing.current = false
      else if (distance <= NEAR_END_PX) isFollowing.current = true
      see()
    }
    const observer = new ResizeObserver(follow)
    observer.observe(element)
    observer.observe(content.current)
    element.addEventListener('scroll', onScroll, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', onScroll)
    }
  }, [scroller, content, scrollToEnd])

  return { isAtEnd, scrollToEnd }
}
