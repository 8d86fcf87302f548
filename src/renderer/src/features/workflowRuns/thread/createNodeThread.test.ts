/*
 * Checks that paging through a step's attempts leaves no holes, even when a newer page arrives
 * while an older one is under way. The test adds attempts directly to the deployment's stored run
 * and reads them through the real workspace api, so the order of additions and reads decides what
 * each page holds.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { expect, it } from 'vitest'
import { createNodeThread, type NodeThread } from './createNodeThread'

const { signal } = new AbortController()
const numbers = (thread: NodeThread | null) =>
  thread?.attempts.map(({ attempt_number }) => attempt_number)
/**
 * Both ends are included: range(14, 23) gives ten numbers.
 */
const range = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index)

it('finds every attempt of a step, also those that came and went between two looks', async () => {
  const deployment = await startDeployment()
  const { session } = signInTo(deployment)
  const { workflowRuns, workflows } = deployment.data
  const [workflow] = workflows.of()
  if (!workflow) throw new Error('There are no workflows.')
  const run = workflowRuns.start(workflow, { source_kind: 'manual', stepMs: null })
  workflowRuns.step(run)
  const node_id = run.current_node_id ?? ''
  // Copies the first attempt under new ids and numbers until there are as many as asked for;
  // without a first attempt it adds none.
  const tryUpTo = (last: number) => {
    const [first] = run.attempts
    while (first && run.attempts.length < last) {
      const attempt_number = run.attempts.length + 1
      run.attempts.push({ ...first, id: `attempt ${attempt_number}`, attempt_number })
    }
  }
  const api = createWorkflowWorkspaceApi(connectAsPage(session), 3)
  const thread = createNodeThread(api, run.id, node_id)

  tryUpTo(23)
  expect(numbers(await thread.loadNewest(signal))).toEqual(range(14, 23))
  // The newest page now begins at 20, which overlaps the known 23, so the place to read on from
  // stays 14.
  tryUpTo(29)
  expect((await thread.loadNewest(signal)).olderBefore).toBe(14)

  // While older ones are on their way, more is new than a page holds.
  deployment.faults.add({ path: /\/thread$/, delayMs: 200 })
  const older = thread.loadOlder()
  // Waits until the older request has reached the deployment, so that the next read can overtake
  // it.
  await expect
    .poll(() => deployment.traffic.requests.at(-1)?.query)
    .toContainEqual(['before_attempt', '14'])
  // The page now begins at 36 while 29 is the last known: 30 to 35 are missing.
  tryUpTo(45)
  expect((await thread.loadNewest(signal)).olderBefore).toBe(36)
  expect((await older)?.olderBefore).toBe(36)
  let last: NodeThread | null = null
  do last = await thread.loadOlder()
  while (last?.olderBefore)
  // Equality with the whole range also shows that attempts read twice are kept once.
  expect(numbers(last)).toEqual(range(1, 45))
})
