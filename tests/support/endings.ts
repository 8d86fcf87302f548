import { afterAll, beforeAll, beforeEach } from 'vitest'

/** What is added here ends after the last test of the file, the newest first. */
export function endAfterTests(): (() => unknown)[] {
  const endings: (() => unknown)[] = []
  afterAll(async () => {
    for (const end of endings.reverse()) await end()
  })
  return endings
}

/**
 * Begins before the first test of the file, and anew after one that failed: nobody knows where it has stopped.
 * Ends after the last test.
 */
export function beginForTests(begin: () => Promise<void>, end: () => Promise<void>): void {
  beforeAll(begin)
  beforeEach(({ onTestFailed }) => {
    onTestFailed(async () => {
      await end()
      await begin()
    })
  })
  afterAll(end)
}
