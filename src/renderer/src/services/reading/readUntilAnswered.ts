import { backoff, type BackoffRule } from '@shared/time/backoff'
import { type Clock, sleep, systemClock } from '@shared/time/clock'
import { InvalidAnswerError } from '../loomwell/invalidAnswer'
import { isNotOffered, isRefusal, LoomwellHttpError } from '../loomwell/transport'
import { untilReturn } from '../session/returns'

const WAITS: BackoffRule = { baseMs: 1000, maxExponent: 5, ceilingMs: 30_000, jitter: 0.2 }
/** A token that has run out is renewed, or the session ends with it. */
const RENEWED = 401
const PASSING = [RENEWED, 408, 425, 429]
/** Nobody is kept waiting for longer, whatever the deployment asks for. */
const LONGEST_PAUSE_MS = 300_000

const pauseAskedFor = (failure: unknown) =>
  failure instanceof LoomwellHttpError ? Math.min(failure.retryAfterMs ?? 0, LONGEST_PAUSE_MS) : 0

export const errorOf = (failure: unknown): Error =>
  failure instanceof Error ? failure : new Error(String(failure))

/** Whether asking again would only bring the same refusal. */
export const isFinalFailure = (failure: unknown) =>
  failure instanceof InvalidAnswerError ||
  isNotOffered(failure) ||
  (isRefusal(failure) && !PASSING.includes(failure.httpStatus))

/**
 * Repeats a read, with growing waits, as long as the network or the deployment is away, and at once when either is
 * back. It fails only with what the deployment refuses, or with the signal's reason. Where the deployment asks for a
 * pause, it gets that.
 */
export async function readUntilAnswered<T>(
  read: () => Promise<T>,
  signal: AbortSignal,
  clock: Clock = systemClock,
): Promise<T> {
  for (let attempt = 0; ; attempt += 1) {
    const waits = untilReturn(clock)
    let pauseMs: number
    try {
      const answer = await read()
      signal.throwIfAborted()
      return answer
    } catch (failure) {
      signal.throwIfAborted()
      if (isFinalFailure(failure)) throw failure
      pauseMs = pauseAskedFor(failure)
    }
    // Whoever was sent away at the same time comes back at slightly different ones.
    await sleep(pauseMs ? clock : waits, pauseMs + backoff(attempt, WAITS), signal)
  }
}

/** The same for what tells its failures itself: resolves with the first answer or failure, and never fails. */
export const readInBackground = (
  read: () => Promise<unknown>,
  signal: AbortSignal,
  clock: Clock,
): Promise<void> =>
  new Promise((resolve) => {
    readUntilAnswered(() => read().finally(resolve), signal, clock).catch(() => undefined)
  })
