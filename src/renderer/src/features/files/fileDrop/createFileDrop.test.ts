/*
 * Runs the file drop controller against a sample deployment, with a clock that the tests move by
 * hand. Each test gets its own deployment, session and started controller, then works through
 * select and upload as the page does. Results are read from the store, from the requests the
 * deployment received, and from the toasts once the page has been left.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it } from 'vitest'
import { toast } from '@renderer/kit/toasts/toastStore'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createFileDrop, type FileDropController } from './createFileDrop'

const DROPS = '/v1/file-drops'

let deployment: SampleDeployment
let clock: TestClock
let drop: FileDropController
let stop: () => void

const state = () => drop.store.getState()
const note = (name: string) => new File(['# Note'], name, { type: 'text/markdown' })

/**
 * Has a normal name and size but fails when its bytes are read, like a file deleted after it was
 * chosen.
 */
const unreadable = () =>
  Object.assign(note('Gone.md'), {
    arrayBuffer: () => Promise.reject(new DOMException('', 'NotFoundError')),
  })

/** The next look at the batch, and its answer. */
async function lookAgain() {
  // The controller has to be asleep before the clock moves, or the step would wake nobody. The
  // step is as long as POLL_MS.
  await expect.poll(clock.pending).toHaveLength(1)
  await clock.advance(1400)
}

beforeEach(async () => {
  deployment = await startDeployment()
  clock = createTestClock()
  const { session, end } = signInTo(deployment)
  drop = createFileDrop(testConnection(session, { clock }))
  stop = drop.start()
  // Vitest runs the returned function after the test. Where a test has left the page itself, stop
  // runs a second time.
  return () => {
    stop()
    end()
  }
})

it('follows a batch until each of its files is filed or refused', async () => {
  drop.select([note('One.md'), unreadable(), note('Two.md')])
  await drop.upload()
  // The upload ends when the deployment has taken the batch, not when the files are filed, so
  // progress is null while the batch is still processing.
  expect(state()).toMatchObject({
    batch: { status: 'processing' },
    progress: null,
    unreadable: [
      { name: 'Gone.md', reason: expect.stringContaining('moved, renamed, or deleted') },
    ],
  })
  // Each pass waits for a pending sleep, so the loop also shows that the batch had not ended after
  // two looks.
  for (let look = 0; look < 3; look += 1) await lookAgain()
  await expect.poll(() => state().batch?.status).toBe('completed')
  expect(state().batch?.files.map(({ filename }) => filename)).toEqual(['One.md', 'Two.md'])

  // Two.md was filed with the first batch and is refused this time, while Three.md goes through.
  // That mix gives partial_failed.
  drop.select([note('Two.md'), note('Three.md')])
  await drop.upload()
  for (let look = 0; look < 3; look += 1) await lookAgain()
  await expect.poll(() => state().batch?.status).toBe('partial_failed')
  expect(state().batch?.files).toMatchObject([{ status: 'failed' }, { status: 'completed' }])
  expect(clock.pending()).toEqual([])
})

it('follows only the newest batch, and none once a look has failed', async () => {
  drop.select([note('One.md')])
  await drop.upload()
  const first = `${DROPS}/${state().batch?.batch_id}`
  await expect.poll(clock.pending).toHaveLength(1)
  // Starts while the first batch is still being followed. A single pending sleep afterwards shows
  // that the older one was ended.
  await drop.upload()
  const second = `${DROPS}/${state().batch?.batch_id}`
  expect(clock.pending()).toHaveLength(1)
  deployment.faults.add({ path: second, answer: { status: 500 } })
  await lookAgain()
  await expect.poll(() => state().error).toContain('Server Error')
  expect(deployment.traffic.to('GET', first)).toEqual([])
  expect(clock.pending()).toEqual([])
})

it('knows the files again whose answer was lost', async () => {
  drop.select([note('One.md')])
  deployment.faults.add({ method: 'POST', path: DROPS, cut: 'answer' })
  await drop.upload()
  expect(state()).toMatchObject({ batch: null, error: expect.stringMatching(/./) })
  // The selection is unchanged, so this counts as the same intent. Taken for a new batch, One.md
  // would be refused as Two.md was in the first test.
  await drop.upload()
  for (let look = 0; look < 3; look += 1) await lookAgain()
  await expect.poll(() => state().batch?.status).toBe('completed')
})

it('tells whoever has left the page that their files did not arrive', async () => {
  drop.select([note('One.md')])
  deployment.faults.add({ method: 'POST', path: DROPS, delayMs: 20, answer: { status: 503 } })
  const upload = drop.upload()
  // Leaves while the request is under way, so the outcome can only be told by a toast.
  stop()
  await upload
  expect(toast.getToasts()).toMatchObject([
    { variant: 'error', message: expect.stringMatching(/^File Drop: Server Error/) },
  ])
})

it('tells whoever has left the page which files were skipped', async () => {
  drop.select([note('One.md'), unreadable()])
  const upload = drop.upload()
  stop()
  await upload
  expect(toast.getToasts().at(-1)?.message).toBe('File Drop: 1 file skipped: "Gone.md"')
  // Leaving did not hold back the file that could be read.
  expect(deployment.traffic.to('POST', DROPS)).toHaveLength(1)
})

it('says why nothing was sent', async () => {
  await drop.upload()
  expect(state().error).toBe('Choose at least one file.')
  // A file with a blank name gets through the selection but yields no upload, which leads to the
  // second message and not the first.
  drop.select([note(' ')])
  await drop.upload()
  expect(state().error).toBe('None of the selected files could be uploaded.')
  expect(deployment.traffic.to('POST', DROPS)).toEqual([])
})
