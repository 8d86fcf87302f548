import { useEffect, useRef } from 'react'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'

/** Tells screen readers what has come of a command. The pressed button may be gone by then: the focus goes on here. */
export function CommandOutcome({ text }: { text: string }) {
  const outcome = useRef<HTMLParagraphElement>(null)
  useEffect(() => {
    if (text) recoverFocus(outcome.current)
  }, [text])
  return (
    <p ref={outcome} className="visually-hidden" role="status" tabIndex={-1}>
      {text}
    </p>
  )
}
