import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/** So near the end, people want to read what comes next. */
const NEAR = 24

/** Keeps the end of a growing text in view, unless somebody has scrolled up to read. Null when it is whole. */
export function useFollowText(box: RefObject<HTMLElement | null>, text: string | null): void {
  const follows = useRef(true)
  useEffect(() => {
    const element = box.current
    if (!element) return
    const look = () => {
      const { clientHeight, scrollHeight, scrollTop } = element
      follows.current = scrollHeight - scrollTop - clientHeight <= NEAR
    }
    element.addEventListener('scroll', look)
    return () => element.removeEventListener('scroll', look)
  }, [box])
  useLayoutEffect(() => {
    if (text !== null && follows.current) box.current?.scrollTo({ top: box.current.scrollHeight })
  }, [box, text])
}
