import type { ChatMessage, LiveAnswer, StoredMessage, TurnWait } from './chatMessage'
import { cleanText, joinAnswers } from './streamedText'
import { normalizeLifecycle } from './turnWork/lifecycle'

export type Transcript = readonly ChatMessage[]

/** What a person can read of a message; of an answer that never came, the reason. */
export function messageText(message: ChatMessage): string {
  if (message.kind !== 'live') return message.text
  const reason = message.state === 'failed' ? message.statusNote : ''
  return answerText(message) || (reason ?? '')
}

/** The answer of a running turn without its work, in one piece. */
export const answerText = ({ liveWorkItems }: LiveAnswer): string =>
  liveWorkItems
    .filter(({ kind, displayState }) => kind === 'assistant_text' && displayState !== 'preamble')
    .map(({ text, growing }) => (growing ? cleanText(growing) : (text ?? '')))
    .reduce(joinAnswers, '')

/** Whether there would be anything left to see of an answer whose turn is over. */
export const hasWork = ({ liveWorkItems }: LiveAnswer): boolean => liveWorkItems.length > 0

/** The answer that can be produced again: the latest one, if the deployment has stored it. */
export function latestAnswer(messages: Transcript): StoredMessage | null {
  const answer = messages.findLast(({ role }) => role === 'assistant')
  return answer?.kind === 'stored' ? answer : null
}

/** What the running turn waits for. */
export function turnWait(messages: Transcript): TurnWait | undefined {
  const last = messages.at(-1)
  return last?.kind === 'live' ? last.waitsFor : undefined
}

/** What somebody has to know of the running turn who cannot see it. */
export const spokenStatus = (messages: Transcript): string =>
  turnWait(messages) === 'approval' ? 'Waiting for approval' : 'Working'

/** Whether the last turn ended without an answer because something went wrong. */
export const hasTurnFailed = (messages: Transcript): boolean =>
  normalizeLifecycle(latestAnswer(messages)?.turnPresentation?.status) === 'failed'

/** The question that can be edited: the latest one that a person typed and the deployment has stored. */
export const latestQuestion = (messages: Transcript): StoredMessage | null =>
  messages.findLast(
    (message): message is StoredMessage =>
      message.kind === 'stored' && message.role === 'user' && message.origin !== 'schedule',
  ) ?? null

export const replaceMessage = (
  messages: Transcript,
  id: string,
  replacement: ChatMessage,
): Transcript => messages.map((message) => (message.id === id ? replacement : message))
