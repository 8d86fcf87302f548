/*
 * These tests run the log against a deployment started for each test, so the requests and answers
 * come from a real exchange with it. One helper opens a manual run whose steps end only on demand.
 * A test then steps the run, tampers with its stored events and loads the log again. The log keeps
 * what it has read and how often it has failed, so the order of the loads matters.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { beforeEach, expect, it } from 'vitest'
import { createRunLog, isLogIncomplete, type RunLog } from './createRunLog'

const { signal } = new AbortController()
const read = async (log: RunLog) => (await log.load(signal)).events.map(({ seq }) => seq)
const upTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)

/** A run that waits for nobody, and whose steps end when a test says so. */
async function openRun() {
  const deployment = await startDeployment()
  const { session } = signInTo(deployment)
  const { workflowRuns, workflows } = deployment.data
  const [workflow] = workflows.of()
  if (!workflow) throw new Error('There are no workflows.')
  const run = workflowRuns.start(workflow, { source_kind: 'manual', stepMs: null })
  const api = createWorkflowWorkspaceApi(connectAsPage(session), 3)
  const log = createRunLog(api, workflow.id, run.id)
  return { deployment, run, log, step: () => workflowRuns.step(run) }
}
let opened: Awaited<ReturnType<typeof openRun>>
beforeEach(async () => {
  opened = await openRun()
})

it('reads only what is new, and nothing at all while nothing is', async () => {
  const { deployment, log, step } = opened
  const logRequests = () =>
    deployment.traffic.requests
      .filter(({ path }) => /\/(events|definition)$/.test(path))
      .map(({ path, query }) => new Map(query).get('after_seq') ?? path.split('/').at(-1))
  step()
  // The definition is asked for beside the run, while events wait for the run's newest number;
  // hence the order below.
  expect(await read(log)).toEqual(upTo(2))
  expect(logRequests()).toEqual(['definition', '0'])
  await log.load(signal)
  expect(logRequests()).toHaveLength(2)
  step()
  // Two events are known, so the next page is asked for after 2, not after 0.
  expect(await read(log)).toEqual(upTo(4))
  expect(logRequests()).toEqual(['definition', '0', '2'])
})

it('refuses a log with a gap, and goes on once it is filled', async () => {
  const { log, run, step } = opened
  await log.load(signal)
  step()
  run.missingEvent = 2
  await expect(log.load(signal)).rejects.toThrow('The flow log did not advance.')
  step()
  run.missingEvent = 3
  await expect(log.load(signal)).rejects.toThrow('The flow log is incomplete.')
  // Two failures have used up the strict attempts. This load reads on past gaps, but finds none.
  expect(await read(log)).toEqual(upTo(4))
})

it('shows a log as it is once an entry is gone for good, and completes it when the entry comes after all', async () => {
  const { log, run, step } = opened
  step()
  step()
  const [, lost] = run.events
  if (!lost) throw new Error('Nothing has happened yet.')
  // An event under another run's id counts as missing: the strict read throws, the lenient one
  // leaves it out.
  lost.workflow_run_id = 'another run'
  await expect(log.load(signal)).rejects.toThrow('The flow log is incomplete.')
  await expect(log.load(signal)).rejects.toThrow('The flow log is incomplete.')
  const snapshot = await log.load(signal)
  // Three events where the run counts four make the gap.
  expect(isLogIncomplete(snapshot)).toBe(true)
  expect(await read(log)).toEqual([1, 3, 4])
  step()
  expect(await read(log)).toEqual([1, 3, 4, 5, 6])

  log.startOver()
  // Starting over forgets the events but keeps the gap accepted, so this load does not fail first.
  expect(await read(log)).toEqual([1, 3, 4, 5, 6])
  lost.workflow_run_id = run.id
  // The last 100 numbers are read again while a gap is known, so entry 2 is still found.
  expect(await read(log)).toEqual(upTo(6))
  expect(isLogIncomplete(await log.load(signal))).toBe(false)
})

it('begins anew where a restored deployment has forgotten events, as soon as somebody asks', async () => {
  const { log, run, step } = opened
  step()
  await log.load(signal)
  run.events.pop()
  await expect(log.load(signal)).rejects.toThrow('The run snapshot is behind its log.')
  await expect(log.load(signal)).rejects.toThrow('The run snapshot is behind its log.')
  log.startOver()
  expect(await read(log)).toEqual(upTo(1))
})

it('reads 2,000 events in their order', async () => {
  const { log, run, step } = opened
  step()
  const [first] = run.events
  while (first && run.events.length < 2000)
    run.events.push({ ...first, seq: run.events.length + 1, kind: 'run_continued' })
  // Event 250 falls in the third page asked for at once. What follows it does not join, so reading
  // resumes after 249.
  run.missingEvent = 250
  expect(await read(log).catch(() => read(log))).toEqual(upTo(2000))
})
