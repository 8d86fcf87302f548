import { useEffect, useRef } from 'react'
import './SpokenAnswer.css'

/** A screen reader has taken the text by then, and need not meet it again. */
const TAKEN_MS = 1000

interface SpokenAnswerProps {
  isRunning: boolean
  /** What is said when it begins. */
  beginning?: string
}

/**
 * Tells a screen reader the newest answer beside this once that is whole. The transcript itself would be read out
 * in pieces as it grows, or from its beginning each time.
 */
export function SpokenAnswer({ isRunning, beginning = '' }: SpokenAnswerProps) {
  const line = useRef<HTMLParagraphElement>(null)
  const wasRunning = useRef(false)
  useEffect(() => {
    const element = line.current
    if (!element || wasRunning.current === isRunning) return
    wasRunning.current = isRunning
    element.dataset.text = isRunning ? beginning : newestAnswer(element.parentElement)
    const timer = setTimeout(() => delete element.dataset.text, TAKEN_MS)
    return () => clearTimeout(timer)
  }, [isRunning, beginning])
  return <p ref={line} className="spoken-answer visually-hidden" />
}

/** As it is shown, without the work that led to it. */
function newestAnswer(transcript: Element | null): string {
  const answers = Array.from(transcript?.querySelectorAll('.message--assistant') ?? [])
  const newest = answers.at(-1) ?? transcript
  const texts = newest?.querySelectorAll<HTMLElement>('.message-content, .turn-failure') ?? []
  return Array.from(texts, ({ innerText }) => innerText).join('\n')
}
