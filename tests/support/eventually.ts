import { setTimeout as sleep } from 'node:timers/promises'

/** Longer than anything takes on a busy machine, shorter than a test may take. */
const LIMIT_MS = 30_000
/** Recognising speech is much work, and a busy machine does it slower than people speak. */
export const TRANSCRIPTION_MS = 90_000
const PAUSE_MS = 20

/** Tries again until it no longer fails, and resolves with the result. */
export async function eventually<Value>(
  attempt: () => Value | Promise<Value>,
  limitMs = LIMIT_MS,
): Promise<Value> {
  const giveUpAt = performance.now() + limitMs
  for (;;) {
    try {
      return await attempt()
    } catch (error) {
      if (performance.now() > giveUpAt) throw error
      await sleep(PAUSE_MS)
    }
  }
}
