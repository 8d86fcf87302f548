import type { Clock } from '@shared/time/clock'

/**
 * Waits for an answer at most so long, and no longer than the other signals allow. `run` gets the signal
 * that ends it; the wait ends even when `run` does not listen.
 */
export function withTimeLimit<T>(
  clock: Clock,
  ms: number,
  run: (signal: AbortSignal) => Promise<T>,
  ...others: AbortSignal[]
): Promise<T> {
  const late = new AbortController()
  const signal = AbortSignal.any([late.signal, ...others])
  if (signal.aborted) return Promise.reject(signal.reason)
  return new Promise((resolve, reject) => {
    const cancel = clock.after(ms, () =>
      late.abort(new DOMException('No answer came in time.', 'TimeoutError')),
    )
    const finish = () => {
      cancel()
      signal.removeEventListener('abort', end)
    }
    const end = () => {
      finish()
      reject(signal.reason)
    }
    signal.addEventListener('abort', end)
    run(signal).finally(finish).then(resolve, reject)
  })
}
