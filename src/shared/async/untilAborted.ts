import { anySignal } from './anySignal'

/**
 * Ends the wait for an answer as soon as one of the signals fires. What was asked for goes on; its late
 * answer is dropped.
 */
export function untilAborted<T>(
  answer: Promise<T>,
  ...signals: (AbortSignal | undefined)[]
): Promise<T> {
  const signal = anySignal(...signals)
  return new Promise((resolve, reject) => {
    const end = () => reject(new DOMException('Aborted', 'AbortError'))
    answer.finally(() => signal.removeEventListener('abort', end)).then(resolve, reject)
    if (signal.aborted) end()
    else signal.addEventListener('abort', end)
  })
}
