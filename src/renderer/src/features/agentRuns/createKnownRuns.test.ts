/*
 * Checks that a run received early does not pass for the whole list, and that a later listing
 * keeps its newer record in place of the older one listed.
 */
import { expect, it } from 'vitest'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { OTHER_RUN, run } from '@renderer/services/loomwell/agentRuns/testing/sampleRuns'
import { createKnownRuns } from './createKnownRuns'

it('makes no list of the one run that was told of before the deployment has listed them all', () => {
  const known = createKnownRuns()
  const late = run({ event_seq: 2 }) as AgentRun
  const other = run({ id: OTHER_RUN }) as AgentRun
  known.receive(late)
  expect(known.listed()).toBeNull()
  known.list([run() as AgentRun, other])
  expect(known.listed()).toEqual([late, other])
})
