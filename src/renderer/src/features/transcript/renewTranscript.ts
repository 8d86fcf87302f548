import { orSameAsBefore } from '@renderer/kit/lib/sameContent'
import { appendNew } from './activities/turnOutcomes'
import type { ChatMessage, LiveAnswer, StoredMessage, TurnOutcomes } from './chatMessage'
import { replaceMessage, type Transcript } from './transcript'

/**
 * The transcript as the deployment has it by now, in the place of the one that is shown. Messages that
 * say the same stay the same objects. Questions that never arrived keep their places, and the turn that
 * is still followed stays at the end.
 */
export function renewTranscript(
  shown: Transcript,
  stored: readonly StoredMessage[],
  followed: LiveAnswer | null = null,
): Transcript {
  const renewed = withKnownOutcomes(shown, stored)
  const isMissing = questionsMissingFrom(shown, stored)
  if (!followed) return withUnarrived(renewed, shown, isMissing)
  const start = startOfTurn(shown, followed)
  const history = withUnarrived(renewed, shown.slice(0, start), isMissing)
  const asked = shown.slice(start).filter(isMissing)
  return history.some(({ id }) => id === followed.id)
    ? replaceMessage(history, followed.id, followed)
    : [...history, ...asked, followed]
}

/** Only a running turn and this window know some of what a turn has left behind. */
function withKnownOutcomes(shown: Transcript, stored: readonly StoredMessage[]): StoredMessage[] {
  const before = new Map(shown.map((message) => [message.id, message]))
  const renewed = stored.map((message) => {
    const held = before.get(message.id)
    return held?.kind === 'stored' ? orSameAsBefore(withOutcomes(message, held), held) : message
  })
  for (const answer of shown) {
    if (answer.kind !== 'live') continue
    const place = renewed.findLastIndex((message) => isStoredForm(message, answer, before))
    const message = renewed[place]
    if (message) renewed[place] = withOutcomes(message, answer)
  }
  return renewed
}

/** After a cancelled turn the last answer may be an older one, which has nothing to do with the turn. */
function isStoredForm(
  message: StoredMessage,
  { id, turnId }: LiveAnswer,
  shown: ReadonlyMap<string, ChatMessage>,
): boolean {
  if (message.role !== 'assistant') return false
  return turnId && message.turnId
    ? message.turnId === turnId
    : message.id === id || !shown.has(message.id)
}

function withOutcomes(message: StoredMessage, known: TurnOutcomes): StoredMessage {
  const { approvalProposalIds, notificationSents } = known
  if (!approvalProposalIds && !notificationSents) return message
  return {
    ...message,
    approvalProposalIds: approvalProposalIds ?? message.approvalProposalIds,
    notificationSents: appendNew(
      message.notificationSents,
      notificationSents,
      ({ notificationId }) => notificationId,
    ),
  }
}

function startOfTurn(shown: Transcript, { id }: LiveAnswer): number {
  const answer = shown.findIndex((message) => message.id === id)
  if (answer < 0) return shown.length
  return shown[answer - 1]?.kind === 'sent' ? answer - 1 : answer
}

/** Tells which questions of this window the deployment has not got, by the texts that are new in it. */
function questionsMissingFrom(shown: Transcript, stored: readonly StoredMessage[]) {
  const known = new Set(shown.map(({ id }) => id))
  const arrived = stored.flatMap(({ id, role, text }) =>
    role === 'user' && !known.has(id) ? text : [],
  )
  const missing = new Set(
    shown.filter((message) => {
      const place = message.kind === 'sent' ? arrived.indexOf(message.text) : -1
      if (place >= 0) arrived.splice(place, 1)
      return message.kind === 'sent' && place < 0
    }),
  )
  return (message: ChatMessage): boolean => missing.has(message)
}

/** Whether this is all that there is of an answer: the deployment does not show its own copy yet. */
const isUnstored = (message: ChatMessage | undefined, stored: readonly StoredMessage[]): boolean =>
  message?.kind === 'live' &&
  message.state === 'unstored' &&
  !stored.some(({ role, turnId }) => role === 'assistant' && turnId === message.turnId)

/**
 * Puts what the deployment has not got back behind the messages that it followed: questions that never
 * arrived, with what was said about it, and answers of which only the stream has told.
 */
function withUnarrived(
  stored: readonly StoredMessage[],
  history: Transcript,
  isMissing: (message: ChatMessage) => boolean,
): Transcript {
  const ids = new Set(stored.map(({ id }) => id))
  const kept = new Map<string | null, ChatMessage[]>()
  let anchor: string | null = null
  let isKept = false
  for (const [index, message] of history.entries()) {
    if (ids.has(message.id)) anchor = message.id
    if (message.kind === 'sent') {
      const isAnswered = isUnstored(history[index + 1], stored)
      isKept = isMissing(message) && (!message.isAccepted || isAnswered)
    } else if (isUnstored(message, stored)) {
      isKept = true
      anchor = questionOf(message, stored) ?? anchor
    } else isKept = message.kind === 'live' && message.state === 'failed' && isKept
    if (isKept) kept.set(anchor, [...(kept.get(anchor) ?? []), message])
  }
  if (kept.size === 0) return stored
  return [
    ...(kept.get(null) ?? []),
    ...stored.flatMap((message) => [message, ...(kept.get(message.id) ?? [])]),
  ]
}

const questionOf = (answer: ChatMessage, stored: readonly StoredMessage[]): string | undefined =>
  answer.kind === 'live'
    ? stored.find(({ role, turnId }) => role === 'user' && turnId === answer.turnId)?.id
    : undefined
