import { withTimeLimit } from '@shared/async/timeLimit'
import type { Clock } from '@shared/time/clock'
import type { ChatConversation } from '../loomwell/chatConversation'

/** One page of the work that a turn recorded; its items are read leniently. */
export interface TurnWorkHistoryPage {
  presentation_id: string
  items: unknown[]
  high_water: number
  has_more: boolean
  next_cursor: string | null
}

/** What a turn stream reads of its session's deployment; each read takes the session's newest token. */
export interface ChatStreamReads {
  conversation(conversationId: string, signal: AbortSignal): Promise<ChatConversation>
  turnWork(
    conversationId: string,
    presentationId: string,
    page: { cursor: string | null; limit: number },
    signal?: AbortSignal,
  ): Promise<TurnWorkHistoryPage>
}

const READ_MS = 30_000

/** Reads the stored conversation. A read that hangs counts as failed, so that it blocks no repair. */
export const readConversation = (
  { reads, clock }: { reads: ChatStreamReads; clock: Clock },
  conversationId: string,
  signal: AbortSignal,
): Promise<ChatConversation> =>
  withTimeLimit(clock, READ_MS, (either) => reads.conversation(conversationId, either), signal)
