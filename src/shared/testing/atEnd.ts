import { afterAll, onTestFinished } from 'vitest'
import { getCurrentTest } from 'vitest/suite'

/** Runs this when the running test has ended; outside a test, after the last test of the file. */
export function atEnd(end: () => void | Promise<void>): void {
  if (getCurrentTest()) onTestFinished(end)
  else afterAll(end)
}
