import { useEffect, useRef } from 'react'
import './SpokenAnswer.css'

/** A screen reader has taken the text by then, and need not meet it again. */
const TAKEN_MS = 1000

/**
 * Tells a screen reader how a turn goes on, and the newest answer beside this once there is no such status any more.
 * The transcript itself would be read out in pieces as it grows, or from its beginning each time.
 */
export function SpokenAnswer({ status }: { status: string | false }) {
  const line = useRef<HTMLParagraphElement>(null)
  const told = useRef<string | false>(false)
  useEffect(() => {
    const element = line.current
    if (!element || told.current === status) return
    told.current = status
    element.dataset.text = status || newestAnswer(element.parentElement)
    const timer = setTimeout(() => delete element.dataset.text, TAKEN_MS)
    return () => clearTimeout(timer)
  }, [status])
  return <p ref={line} className="spoken-answer visually-hidden" />
}

/** As it is shown, without the work that led to it. */
function newestAnswer(transcript: Element | null): string {
  const answers =
    transcript?.querySelectorAll('.message--assistant, .builder-answer, .builder-step--failed') ??
    []
  const newest = Array.from(answers).at(-1)
  const texts =
    newest?.querySelectorAll<HTMLElement>(
      '.message-content, .turn-failure, .builder-step--failed > span',
    ) ?? []
  return Array.from(texts, ({ innerText }) => innerText).join('\n')
}
