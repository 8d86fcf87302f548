import { useCallback, useEffect, useRef } from 'react'
import './SpokenLine.css'

/** A screen reader has taken the text by then, and need not meet it again. */
const TAKEN_MS = 1000

/** A line that is heard and never seen: draw it, and it says what is given to `say`. */
export function useSpokenLine() {
  const element = useRef<HTMLParagraphElement>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const say = useCallback((text: string) => {
    const line = element.current
    if (!line) return
    clearTimeout(timer.current)
    line.dataset.text = text
    timer.current = setTimeout(() => delete line.dataset.text, TAKEN_MS)
  }, [])
  const line = <p ref={element} className="spoken-line visually-hidden" aria-live="polite" />
  return { line, say }
}

/** Says a text when it changes, for what comes without anybody's doing. What is there from the beginning stays unsaid. */
export function SpokenChange({ text }: { text: string }) {
  const { line, say } = useSpokenLine()
  const said = useRef(text)
  useEffect(() => {
    if (said.current !== text) say(text)
    said.current = text
  }, [text, say])
  return line
}
