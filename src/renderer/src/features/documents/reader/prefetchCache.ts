import type { Clock } from '@shared/time/clock'

const TIME_TO_LIVE_MS = 15_000
const MAX_ENTRIES = 8

/** What was read ahead, for a moment. */
export interface PrefetchCache<Result> {
  /** Null when it failed, or was dropped while somebody waited for it. */
  take(path: string): Promise<Result | null>
  load(path: string, read: () => Promise<Result>): Promise<void>
  drop(path: string): void
  clear(): void
}

export function createPrefetchCache<Result>(now: Clock['now']): PrefetchCache<Result> {
  const entries = new Map<string, { at: number; result: Promise<Result> }>()

  function fresh(path: string): Promise<Result> | undefined {
    for (const [key, { at }] of entries) if (now() - at > TIME_TO_LIVE_MS) entries.delete(key)
    return entries.get(path)?.result
  }

  return {
    async take(path) {
      const result = fresh(path)
      const value = (await result?.catch(() => null)) ?? null
      return entries.get(path)?.result === result ? value : null
    },
    async load(path, read) {
      const result = fresh(path) ?? read()
      if (entries.get(path)?.result !== result) entries.set(path, { at: now(), result })
      const [oldest] = entries.keys()
      if (entries.size > MAX_ENTRIES && oldest !== undefined) entries.delete(oldest)
      await result.then(undefined, () => {
        if (entries.get(path)?.result === result) entries.delete(path)
      })
    },
    drop: (path) => void entries.delete(path),
    clear: () => entries.clear(),
  }
}
