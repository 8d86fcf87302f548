/** Runs at most so many operations at once. The others wait for their turn, in the order they were asked for. */
export type Pool = <T>(run: () => Promise<T>) => Promise<T>

export function createPool(size: number): Pool {
  let running = 0
  const waiting: (() => void)[] = []
  return async (run) => {
    if (running === size) await new Promise<void>((start) => waiting.push(start))
    else running += 1
    try {
      return await run()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else running -= 1
    }
  }
}
