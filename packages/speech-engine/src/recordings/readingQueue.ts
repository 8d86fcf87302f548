type Reading = () => Promise<void>

/** Reads one stretch after the other. What is being said goes before what was said long ago. */
export interface ReadingQueue {
  add(read: Reading, isLive: boolean): Promise<void>
}

export function createReadingQueue(): ReadingQueue {
  const live: Reading[] = []
  const stored: Reading[] = []
  let isReading = false

  async function readAll() {
    if (isReading) return
    isReading = true
    for (let next = live.shift() ?? stored.shift(); next; next = live.shift() ?? stored.shift())
      await next()
    isReading = false
  }

  return {
    add: (read, isLive) =>
      new Promise((resolve, reject) => {
        ;(isLive ? live : stored).push(() => read().then(resolve, reject))
        void readAll()
      }),
  }
}
