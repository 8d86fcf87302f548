import { setTimeout as sleep } from 'node:timers/promises'

/** Longer than anything takes on a busy machine, shorter than a test may take. */
const LIMIT_MS = 30_000
const PAUSE_MS = 20

/** Tries again until it no longer fails, and resolves with the result. */
export async function eventually<Value>(attempt: () => Value | Promise<Value>): Promise<Value> {
  const giveUpAt = performance.now() + LIMIT_MS
  for (;;) {
    try {
      return await attempt()
    } catch (error) {
      if (performance.now() > giveUpAt) throw error
      await sleep(PAUSE_MS)
    }
  }
}
