import { backoff } from '@shared/time/backoff'
import { sleep, type Clock } from '@shared/time/clock'
import { isNotFound } from '@renderer/services/loomwell/transport'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { untilReturn } from '@renderer/services/session/returns'
import type { TurnPort } from './turnPort'

/** The deployment needs a moment to store what is left of a turn that it has just ended. */
const FIRST_WAITS_MS = [0, 250, 1000, 2000]

export const soonMs = (attempt: number): number => FIRST_WAITS_MS[attempt] ?? laterMs(attempt - 3)

/** 2, 4 and 8 seconds, then 15 each time. */
export const laterMs = (attempt: number): number =>
  backoff(attempt + 1, { baseMs: 1000, maxExponent: 4, ceilingMs: 15_000 })

/**
 * Reads a conversation until it is as wanted, however long the deployment is away. Returns null when
 * there is none, or none any more.
 */
export async function readUntil(
  { clock, port }: { clock: Clock; port: Pick<TurnPort, 'read'> },
  waitMs: (attempt: number) => number,
  isWanted: (conversation: ChatConversation, attempt: number) => boolean,
  signal: AbortSignal,
): Promise<ChatConversation | null> {
  let waits = untilReturn(clock)
  for (let attempt = 0; ; attempt += 1) {
    await sleep(waits, waitMs(attempt), signal)
    waits = untilReturn(clock)
    try {
      const conversation = await port.read(signal)
      signal.throwIfAborted()
      if (!conversation || isWanted(conversation, attempt)) return conversation
    } catch (failure) {
      signal.throwIfAborted()
      if (isNotFound(failure)) return null
    }
  }
}
