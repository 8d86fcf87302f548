import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { appendNew } from '../activities/turnOutcomes'
import type { ChatMessage } from '../chatMessage'
import { conversationMessagesForUi } from '../conversationMessages'
import { replacePendingMessage } from '../transcript'
import { SEARCHING_MESSAGE } from './liveTurnState'

export interface FinishLiveTurnOptions {
  /** As painted last; the one in the list unless given. */
  pendingMessage?: ChatMessage
  /** The stored answer that the end of the turn named. */
  expectedAssistantMessageId?: string | null
  /** Keeps the painted answer until the deployment has stored that one. */
  preservePendingAnswer?: boolean
}

export const hasAnswerText = ({ role, text }: ChatMessage): boolean =>
  role === 'assistant' && text.trim() !== '' && text !== SEARCHING_MESSAGE

/** The transcript after a turn: what the deployment stored, with what only the running turn knew. */
export function finishLiveTurn(
  currentMessages: readonly ChatMessage[],
  pendingId: string,
  conversation: ChatConversation,
  options: FinishLiveTurnOptions = {},
): readonly ChatMessage[] {
  const pending =
    options.pendingMessage ?? currentMessages.find((message) => message.id === pendingId)
  const expected = options.preservePendingAnswer && options.expectedAssistantMessageId
  const isLagging = expected && !conversation.messages.some(({ id }) => id === expected)
  const finished =
    isLagging && pending && hasAnswerText(pending)
      ? replacePendingMessage(currentMessages, pendingId, pending)
      : conversationMessagesForUi(conversation)
  if (!pending) return finished
  return withApprovals(
    mergePendingNotificationSents(finished, currentMessages, pending),
    pending.approvalProposalIds,
  )
}

const updateLastAnswer = (
  messages: readonly ChatMessage[],
  update: (answer: ChatMessage) => ChatMessage,
): readonly ChatMessage[] => {
  const last = messages.findLastIndex(({ role }) => role === 'assistant')
  const answer = messages[last]
  return answer ? messages.with(last, update(answer)) : messages
}

/** Only a new answer can be the turn's: after a cancelled turn the last one is older. */
const mergePendingNotificationSents = (
  finished: readonly ChatMessage[],
  currentMessages: readonly ChatMessage[],
  pending: ChatMessage,
): readonly ChatMessage[] =>
  pending.notificationSents
    ? updateLastAnswer(finished, (answer) => {
        const isOlder =
          answer.id !== pending.id && currentMessages.some(({ id }) => id === answer.id)
        if (isOlder) return answer
        const sents = appendNew(
          answer.notificationSents,
          pending.notificationSents,
          ({ notificationId }) => notificationId,
        )
        return { ...answer, notificationSents: sents }
      })
    : finished

const withApprovals = (
  finished: readonly ChatMessage[],
  approvalProposalIds: readonly string[] | undefined,
): readonly ChatMessage[] =>
  approvalProposalIds?.length
    ? updateLastAnswer(finished, (answer) => ({ ...answer, approvalProposalIds }))
    : finished
