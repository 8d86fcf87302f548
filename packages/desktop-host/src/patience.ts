import { setTimeout as sleep } from 'node:timers/promises'

const QUESTION_MS = 250

/**
 * Waits by the clock of whoever is waited for: each part of the time passes only once they have answered a question.
 * On a busy machine everything is late, and nothing has failed.
 */
export async function waitPatiently(
  ms: number,
  ask: () => Promise<unknown>,
  signal: AbortSignal,
): Promise<void> {
  for (let waited = 0; waited < ms; waited += QUESTION_MS) {
    await sleep(Math.min(QUESTION_MS, ms - waited), undefined, { signal })
    await ask().catch(() => {
      // That is an answer, too.
    })
  }
}

/** Gives up after that time. */
export async function withPatience<Value>(
  work: Promise<Value>,
  ms: number,
  ask: () => Promise<unknown>,
  failure: string,
): Promise<Value> {
  const patience = new AbortController()
  const tooLate = waitPatiently(ms, ask, patience.signal).then(() => {
    throw new Error(failure)
  })
  try {
    return await Promise.race([work, tooLate])
  } finally {
    patience.abort()
  }
}
