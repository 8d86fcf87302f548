import { vi } from 'vitest'

/** Longer than anything takes on a busy machine, shorter than a test may take. */
const LIMIT_MS = 30_000

/** Tries again until it no longer fails, and answers what it then answers. */
export const eventually = <Value>(attempt: () => Value | Promise<Value>): Promise<Value> =>
  vi.waitFor(attempt, LIMIT_MS)
