/*
 * Checks that a run received on its own gives no list until all runs have been listed, and that
 * the list then keeps the received record where both hold the same run.
 */
import { expect, it } from 'vitest'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { OTHER_RUN, run } from '@renderer/services/loomwell/agentRuns/testing/sampleRuns'
import { createRunBook } from './createRunBook'

it('makes no list of the one run that was told of before the deployment has listed them all', () => {
  const book = createRunBook()
  const late = run({ event_seq: 2 }) as AgentRun
  const other = run({ id: OTHER_RUN }) as AgentRun
  book.receive(late)
  expect(book.listed()).toBeNull()
  book.list([run() as AgentRun, other])
  expect(book.listed()).toEqual([late, other])
})
