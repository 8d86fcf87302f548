import { sleep, systemClock, type Clock } from '@shared/time/clock'

const UPLOAD_RETRY_BACKOFF_MS = 1000

/** Runs a step of an upload, and after a pause once more when its failure allows that. */
export async function withOneRetry<T>(
  step: (isRetry: boolean) => Promise<T>,
  mayRetry: (failure: unknown) => boolean,
  clock: Clock = systemClock,
): Promise<T> {
  try {
    return await step(false)
  } catch (failure) {
    if (!mayRetry(failure)) throw failure
  }
  await sleep(clock, UPLOAD_RETRY_BACKOFF_MS)
  return step(true)
}
