import { afterAll, onTestFinished, TestRunner } from 'vitest'

/** Runs this when the running test has ended; outside a test, after the last test of the file. */
export function atEnd(end: () => void | Promise<void>): void {
  if (TestRunner.getCurrentTest()) onTestFinished(end)
  else afterAll(end)
}
