import type { ChildProcess } from 'node:child_process'
import { createInterface } from 'node:readline'

/** Shows what a program prints as words of the test that runs it: `npm test` leaves them out when that passes. */
export function showOutput({ stdout, stderr }: ChildProcess) {
  for (const output of [stdout, stderr]) {
    if (output) createInterface(output).on('line', (line) => console.log(line))
  }
}
