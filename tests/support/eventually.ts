import { setTimeout as sleep } from 'node:timers/promises'

/** Longer than anything takes on a busy machine, shorter than a test may take. */
const LIMIT_MS = 30_000
/** Recognising speech is much work, and a busy machine does it slower than people speak. */
export const TRANSCRIPTION_MS = 90_000
const SHORTEST_PAUSE_MS = 20
/** What takes long is asked for less often: each question is work for the machine that is waited for. */
const PAUSE_SHARE = 0.05

/** Tries again until it no longer fails, and resolves with the result. */
export async function eventually<Value>(
  attempt: () => Value | Promise<Value>,
  limitMs = LIMIT_MS,
): Promise<Value> {
  const begunAt = performance.now()
  for (;;) {
    try {
      return await attempt()
    } catch (error) {
      const passed = performance.now() - begunAt
      if (passed > limitMs) throw error
      await sleep(Math.max(SHORTEST_PAUSE_MS, PAUSE_SHARE * passed))
    }
  }
}
