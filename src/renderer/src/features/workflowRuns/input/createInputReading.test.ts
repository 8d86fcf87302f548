/*
 * Drives createInputReading with real requests to a test deployment. The first reading is held at
 * its 41st request, paused, resumed into a failure and read to its end, where the joined parts
 * must equal the file byte for byte. The second one loses its file midway. The offsets come from
 * the requests the deployment has logged, so the test sees what was asked for and not only what
 * arrived.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { systemClock } from '@shared/time/clock'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { createInputReading } from './createInputReading'

// What has been read is shown with the next frame of a display.
beforeAll(() => {
  // Both functions are replaced together: the handle is now that of a timer, which only
  // clearTimeout can cancel.
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 1))
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
})
afterAll(() => void vi.unstubAllGlobals())

it('reads 4 MiB exactly as they are, also after a pause and a failure, until they are gone', async () => {
  const deployment = await startDeployment()
  const { person, session } = signInTo(deployment)
  const switchOn = (path: string, body: object) =>
    fetch(`${deployment.origin}/_test/workflow-runs${path}`, {
      method: 'POST',
      body: JSON.stringify(body),
      headers: { 'content-type': 'application/json' },
    })
  await switchOn('', { of: person.email })
  const run = deployment.data.workflowRuns.runs.at(-1)
  const api = createWorkflowWorkspaceApi(connectAsPage(session), 3)
  const file = await api.inputFile(run?.id ?? '')
  if (!run?.input || !file) throw new Error('The run has no input.')
  const open = () => createInputReading({ api, runId: run.id, file, clock: systemClock })
  // Other requests yield an empty array, which flatMap drops, so the offsets of the content
  // requests remain in their order.
  const offsets = () =>
    deployment.traffic.requests.flatMap(({ path, query }) =>
      path.endsWith('/input-content') ? Number(new Map(query).get('offset')) : [],
    )

  // After forty parts one has to wait: a quick machine has read them all before anybody looks.
  deployment.faults.add({ path: /input-content$/, times: 40 })
  const release = deployment.faults.hold({ path: /input-content$/ })
  const reading = open()
  const { store } = reading
  const close = reading.start()
  await expect.poll(() => store.getState().offset).toBeGreaterThan(1_000_000)
  // Forty answered requests and the one held make 41, so the reading now stands still at a known
  // place.
  await expect.poll(() => offsets().length).toBe(41)
  // The pause comes before the release, so that the held answer arrives for a reading already
  // given up and must not add its text.
  reading.pause()
  release()
  // Taken after the pause, this is where resume has to go on.
  const { offset } = store.getState()
  const asked = offsets().length
  deployment.faults.add({ path: /input-content$/, answer: { status: 503 } })
  reading.resume()
  await expect.poll(() => store.getState().status).toBe('ready')
  // The first request after resume meets the 503 and the next repeats it. Both ask for the same
  // offset, so nothing is skipped or read twice.
  expect(offsets().slice(asked, asked + 2)).toEqual([offset, offset])
  expect(Buffer.from(store.getState().parts.join('')).equals(run.input.file)).toBe(true)
  // Only whole lines are parted, so that the text looks as if it were in one piece.
  expect(
    store
      .getState()
      .parts.slice(0, -1)
      .every((part) => part.endsWith('\n')),
  ).toBe(true)
  close()

  // A new reading of the same file starts from nothing. The file expires only after some text has
  // arrived, so that a later page is the one refused.
  const again = open()
  again.start()
  await expect.poll(() => again.store.getState().offset).toBeGreaterThan(0)
  await switchOn(`/${run.id}`, { event: 'expire' })
  await expect.poll(() => again.store.getState().status).toBe('expired')
})
