import { vi } from 'vitest'

/** Resolves with the first truthy answer; real sockets and files take their time on a busy machine. */
export const waitUntil = <T>(answer: () => T | Promise<T>) => vi.waitUntil(answer, { interval: 5 })
