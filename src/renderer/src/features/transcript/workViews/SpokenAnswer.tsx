import { type RefObject, useEffect, useRef } from 'react'
import { useSpokenLine } from '@renderer/kit/controls/SpokenLine'

interface SpokenAnswerProps {
  /** How the turn goes on; false once it is over. */
  status: string | false
  transcript: RefObject<HTMLElement | null>
  /** Finds what the newest turn came to. */
  findAnswer?: (transcript: HTMLElement) => Iterable<HTMLElement>
}

/**
 * Tells a screen reader how a turn goes on, and what it came to once it is over. The transcript itself would be read
 * out in pieces as it grows, or from its beginning each time.
 */
export function SpokenAnswer({ status, transcript, findAnswer = answerOfTurn }: SpokenAnswerProps) {
  const { line, say } = useSpokenLine()
  const told = useRef<string | false>(false)
  useEffect(() => {
    const element = transcript.current
    if (!element || told.current === status) return
    told.current = status
    say(status || Array.from(findAnswer(element), ({ innerText }) => innerText).join('\n'))
  }, [status, transcript, findAnswer, say])
  return line
}

/** As it is shown, without the work that led to it. */
const answerOfTurn = (transcript: HTMLElement): Iterable<HTMLElement> =>
  Array.from(transcript.querySelectorAll('.agent-turn'))
    .at(-1)
    ?.querySelectorAll(':scope > :is(.message-content, .turn-note, .turn-failure)') ?? []
