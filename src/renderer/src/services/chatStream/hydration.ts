import { sleep, type Clock } from '@shared/time/clock'
import type { ChatConversation } from '../loomwell/chatConversation'
import { readConversation, type ChatStreamReads } from './reads'

const TERMINAL_HYDRATION_RETRY_DELAYS_MS = [0, 250, 1000]

/** A turn whose last event came without the final conversation. */
export interface TerminalTurn {
  conversationId: string
  turnId: string | null
  terminalStatus: string | null
  assistantMessageId: string | null
}

/** The turn ended, but its stored answer could not be read: what was streamed stays on the screen. */
export class TerminalHydrationError extends Error {
  override readonly name = 'TerminalHydrationError'
  readonly conversationId: string
  readonly turnId: string | null
  readonly terminalStatus: string | null
  readonly assistantMessageId: string | null

  constructor(turn: TerminalTurn) {
    super('The response finished, but the conversation could not be refreshed.')
    this.conversationId = turn.conversationId
    this.turnId = turn.turnId
    this.terminalStatus = turn.terminalStatus
    this.assistantMessageId = turn.assistantMessageId
  }
}

export const isTerminalHydrationError = (error: unknown): error is TerminalHydrationError =>
  error instanceof TerminalHydrationError

/** Reads the final conversation of a turn, giving the deployment a moment to store the answer. */
export async function hydrateTerminalConversation(
  context: { reads: ChatStreamReads; clock: Clock },
  turn: TerminalTurn,
  signal: AbortSignal,
): Promise<ChatConversation> {
  for (const delay of TERMINAL_HYDRATION_RETRY_DELAYS_MS) {
    if (delay > 0) await sleep(context.clock, delay, signal)
    try {
      const conversation = await readConversation(context, turn.conversationId, signal)
      if (holdsAnswer(conversation, turn)) return conversation
    } catch {
      signal.throwIfAborted() // Any other failure is worth the next attempt.
    }
  }
  throw new TerminalHydrationError(turn)
}

function holdsAnswer(
  { messages }: ChatConversation,
  { terminalStatus, assistantMessageId }: TerminalTurn,
): boolean {
  if (!assistantMessageId) return terminalStatus !== 'succeeded'
  return messages?.some((message) => String(message.id) === assistantMessageId) ?? false
}
