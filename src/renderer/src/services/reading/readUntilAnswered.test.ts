import { startDeployment } from '@shared/testing/startDeployment'
import type { Clock } from '@shared/time/clock'
import { systemClock } from '@shared/time/clock'
import { beforeEach, expect, it } from 'vitest'
import { signInTo } from '../session/testing/signIn'
import { readUntilAnswered } from './readUntilAnswered'
import { createScheduleClient } from '../loomwell/schedules/scheduleClient'
import { runtimes } from '../loomwell/testing/runtimes'
import { LoomwellHttpError } from '../loomwell/transport'

const deployment = await startDeployment()
const waits: number[] = []
beforeEach(() => void waits.splice(0))
const clock: Clock = {
  ...systemClock,
  after(ms, run) {
    waits.push(ms)
    setImmediate(run)
    return () => {}
  },
}
const failure = (status: number) => new LoomwellHttpError('no', undefined, status)

it('waits longer and longer while the deployment is away, and takes its refusal for an answer', async () => {
  const answers = [failure(0), failure(502), new TypeError('Failed to fetch'), failure(401)]
  const read = async () => {
    const answer = answers.shift()
    if (answer) throw answer
    return 'text'
  }
  const { signal } = new AbortController()
  expect(await readUntilAnswered(read, signal, clock)).toBe('text')
  expect(waits).toHaveLength(4)
  expect(waits).toEqual(waits.toSorted((a, b) => a - b))
  answers.push(failure(403))
  await expect(readUntilAnswered(read, signal, clock)).rejects.toMatchObject({ httpStatus: 403 })
})

it.each(runtimes)('%s leaves the deployment alone for as long as it asks', async (_, connect) => {
  for (const pause of ['60', '86400']) {
    deployment.faults.add({ answer: { status: 429, headers: { 'retry-after': pause } } })
  }
  const { listSchedules } = createScheduleClient(connect(signInTo(deployment).session))
  await readUntilAnswered(() => listSchedules(), new AbortController().signal, clock)
  expect(waits.map((ms) => Math.floor(ms / 10_000))).toEqual([6, 30])
})

it('stops when nobody waits for the answer any more', async () => {
  const left = new AbortController()
  const read = () => {
    left.abort()
    return Promise.reject(failure(503))
  }
  await expect(readUntilAnswered(read, left.signal, clock)).rejects.toBe(left.signal.reason)
})
