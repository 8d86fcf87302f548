import type { Clock } from '../time/clock'
import { anySignal } from './anySignal'

/**
 * Waits for an answer at most so long, and no longer than the other signals allow. `run` gets the signal
 * that ends it; the wait ends even when `run` does not listen. What comes in pieces begins the time anew with each.
 */
export function withTimeLimit<T>(
  clock: Clock,
  ms: number,
  run: (signal: AbortSignal, onPiece: () => void) => Promise<T>,
  ...others: (AbortSignal | undefined)[]
): Promise<T> {
  const late = new AbortController()
  const signal = anySignal(late.signal, ...others)
  if (signal.aborted) return Promise.reject(signal.reason)
  return new Promise((resolve, reject) => {
    let cancel = () => {}
    const wait = () => {
      cancel()
      cancel = clock.after(ms, () =>
        late.abort(new DOMException('No answer came in time.', 'TimeoutError')),
      )
    }
    const finish = () => {
      cancel()
      signal.removeEventListener('abort', end)
    }
    const end = () => {
      finish()
      reject(signal.reason)
    }
    signal.addEventListener('abort', end)
    wait()
    run(signal, wait).finally(finish).then(resolve, reject)
  })
}

/** Whether a wait failed because its time was over. */
export const isOverdue = (failure: unknown): boolean =>
  failure instanceof DOMException && failure.name === 'TimeoutError'
