import type { ThinkingRound } from '../chatMessage'
import {
  appendStreamDelta,
  appendThinkingDelta,
  cleanText,
  NO_TEXT,
  paintedText,
  type StreamedText,
} from '../streamedText'

/** The rounds of a running turn's current attempt; one is always open. */
export interface LiveRounds {
  readonly closed: readonly ThinkingRound[]
  readonly thinking: StreamedText
  readonly answer: StreamedText
  /** An activity came: reasoning that resumes opens a new round. */
  readonly breakPending: boolean
  /** How many rounds the earlier attempts took. */
  readonly offset: number
}

export const firstRound = (offset = 0): LiveRounds => ({
  closed: [],
  thinking: NO_TEXT,
  answer: NO_TEXT,
  breakPending: false,
  offset,
})

/** The number of the open round. Numbers go on from one attempt to the next. */
export const roundNumber = ({ offset, closed }: LiveRounds): number => offset + closed.length

const hasContent = ({ thinking, answer }: ThinkingRound): boolean => Boolean(thinking || answer)

export function appendThinkingToRounds(rounds: LiveRounds, delta: string): LiveRounds {
  const last = rounds.breakPending && closedRound(rounds)
  const opens = last && hasContent(last)
  return {
    ...rounds,
    ...(opens && { closed: [...rounds.closed, last], answer: NO_TEXT }),
    thinking: appendThinkingDelta(opens ? NO_TEXT : rounds.thinking, delta),
    breakPending: false,
  }
}

/** Answer text never opens a round. */
export const appendAnswerToRounds = (rounds: LiveRounds, delta: string): LiveRounds => ({
  ...rounds,
  answer: appendStreamDelta(rounds.answer, delta),
})

const closedRound = ({ thinking, answer }: LiveRounds): ThinkingRound => ({
  thinking: cleanText(thinking),
  answer: cleanText(answer),
})

/** The rounds that have something to show. */
export function paintedRounds({ closed, thinking, answer }: LiveRounds): readonly ThinkingRound[] {
  const open = { thinking: cleanText(thinking), answer: paintedText(answer) }
  return hasContent(open) ? [...closed, open] : closed
}
