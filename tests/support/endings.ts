import { afterAll } from 'vitest'

/** What is added here ends after the last test of the file, the newest first. */
export function endAfterTests(): (() => unknown)[] {
  const endings: (() => unknown)[] = []
  afterAll(async () => {
    for (const end of endings.reverse()) await end()
  })
  return endings
}
