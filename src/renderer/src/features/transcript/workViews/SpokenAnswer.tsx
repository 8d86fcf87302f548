import { useEffect, useRef } from 'react'
import './SpokenAnswer.css'

/** A screen reader has taken the text by then, and need not meet it again. */
const TAKEN_MS = 1000

/**
 * Tells a screen reader that a turn has begun, and its answer once that is whole. The transcript itself would be
 * read out in pieces as it grows, or from its beginning each time.
 */
export function SpokenAnswer({ isRunning }: { isRunning: boolean }) {
  const line = useRef<HTMLParagraphElement>(null)
  const wasRunning = useRef(false)
  useEffect(() => {
    const element = line.current
    if (!element || wasRunning.current === isRunning) return
    wasRunning.current = isRunning
    element.dataset.text = isRunning ? 'Working' : newestAnswer(element.parentElement)
    const timer = setTimeout(() => delete element.dataset.text, TAKEN_MS)
    return () => clearTimeout(timer)
  }, [isRunning])
  return <p ref={line} className="spoken-answer visually-hidden" />
}

/** As it is shown, without the work that led to it. */
function newestAnswer(transcript: Element | null): string {
  const newest = Array.from(transcript?.querySelectorAll('.message--assistant') ?? []).at(-1)
  const texts = newest?.querySelectorAll<HTMLElement>('.message-content, .turn-failure') ?? []
  return Array.from(texts, ({ innerText }) => innerText).join('\n')
}
