/** Hands out one signal per attempt; each new attempt aborts the one before. */
export interface Latest {
  (...others: AbortSignal[]): AbortSignal
  abort(): void
}

export function latest(): Latest {
  let current: AbortController | null = null
  const next = (...others: AbortSignal[]) => {
    current?.abort()
    current = new AbortController()
    return AbortSignal.any([current.signal, ...others])
  }
  return Object.assign(next, { abort: () => current?.abort() })
}
