import { isRfc4122Uuid } from '@shared/ids/uuid'
import { textOf } from '@shared/json/records'
import type { ChatMessage } from './chatMessage'

/** Whether the deployment has stored the message; until then its id has a form of this window's own. */
export const isPersistedServerMessageId = (id: unknown): boolean =>
  isRfc4122Uuid(textOf(id)?.trim())

export interface AnchorOptions {
  skipSteer?: boolean
  skipScheduleOrigin?: boolean
  requirePersistedId?: boolean
}

/** The latest message of a role, past notices and whatever else the options leave out. */
export const findAnchorMessage = (
  messages: readonly ChatMessage[],
  role: 'user' | 'assistant',
  { skipSteer, skipScheduleOrigin, requirePersistedId }: AnchorOptions = {},
): ChatMessage | null =>
  messages.findLast(
    (message) =>
      message.role === role &&
      !(skipSteer && message.steerAfterRound !== undefined) &&
      !(skipScheduleOrigin && message.origin === 'schedule') &&
      !(requirePersistedId && !isPersistedServerMessageId(message.id)),
  ) ?? null

export const replacePendingMessage = (
  messages: readonly ChatMessage[],
  pendingId: string,
  replacement: ChatMessage,
): readonly ChatMessage[] =>
  messages.map((message) => (message.id === pendingId ? replacement : message))
