/** Runs operations one after another, in the order they were asked for; a failed one does not stop the next. */
export type SerialQueue = <T>(run: () => Promise<T> | T) => Promise<T>

export function createSerialQueue(): SerialQueue {
  let tail: Promise<unknown> = Promise.resolve()
  return (run) => {
    const result = tail.then(run)
    tail = result.catch(() => undefined)
    return result
  }
}
