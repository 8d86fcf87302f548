/*
 * Checks when a read is repeated, how long it waits before that, and which failures end it. Some
 * tests use `clock`, which notes each wait in `waits` and lets it pass at once; those that depend
 * on the order of events in time advance a test clock instead. One deployment serves the whole
 * file, while `waits` is emptied before each test.
 */
import { LW_ERROR_MARKER } from '@shared/bridge'
import type { JsonRecord } from '@shared/json/records'
import { startDeployment } from '@shared/testing/startDeployment'
import type { Clock } from '@shared/time/clock'
import { systemClock } from '@shared/time/clock'
import { beforeEach, expect, it, vi } from 'vitest'
import { createTestClock } from '@shared/testing/testClock'
import { returns } from '../session/returns'
import { signInTo } from '../session/testing/signIn'
import { readUntilAnswered } from './readUntilAnswered'
import { createScheduleClient } from '../loomwell/schedules/scheduleClient'
import { runtimes } from '../loomwell/testing/runtimes'
import { createLoomwellTransport, LoomwellHttpError } from '../loomwell/transport'

const deployment = await startDeployment()
const waits: number[] = []
// Empties the array in place, because `clock` goes on pushing to this same one.
beforeEach(() => void waits.splice(0))
const clock: Clock = {
  ...systemClock,
  after(ms, run) {
    waits.push(ms)
    // Runs the callback in a later turn instead of after `ms`, so that even a wait of minutes
    // costs no time.
    setImmediate(run)
    return () => {}
  },
}
const failure = (status: number) => new LoomwellHttpError('no', undefined, status)

it('waits longer and longer while the deployment is away, and takes its refusal for an answer', async () => {
  // All four are worth another try, even the 401; the 403 further down is the refusal that ends
  // the reading.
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
  // In steps of ten seconds: the 60 seconds asked for give 6, while a whole day is cut to 30,
  // about five minutes.
  expect(waits.map((ms) => Math.floor(ms / 10_000))).toEqual([6, 30])
})

const refusal = { [LW_ERROR_MARKER]: JSON.stringify({ status: 403, message: 'Not for you' }) }

it.each([
  ['an answer', undefined],
  ['a refusal', refusal],
])('asks again after an outage once %s comes, not for one broken read', async (_, answer) => {
  const time = createTestClock()
  const asked: unknown[] = []
  const away = new Set<unknown>(['documents', 'broken', 'health'])
  const invoke = async (_command: string, { id }: JsonRecord = {}) => {
    asked.push(id)
    // Thrown after the request was noted, so `asked` counts failed attempts as well.
    if (away.has(id)) throw new TypeError('fetch failed')
    return id === 'health' ? answer : undefined
  }
  const { session } = signInTo(deployment)
  const transport = createLoomwellTransport(session, {
    clock: time,
    bridge: { invoke },
    webCommands: (_, command, args) => invoke(command, args),
  })
  const ask = (id: string) => transport.runCommand('schedules.get', { id })
  const askForHealth = () => ask('health').catch(() => undefined)
  const wait = (id: string) =>
    void readUntilAnswered(() => ask(id), new AbortController().signal, time)
  for (let count = 0; count < 30; count += 1) wait('documents')
  await time.advance(20_000)
  away.delete('documents')
  away.delete('health')
  asked.splice(0)
  await askForHealth()
  // The answer must not set off the 30 waiting reads in the same moment; they follow within the
  // next second, once each.
  expect(asked).toEqual(['health'])
  await time.advance(1000)
  expect(asked.filter((id) => id === 'documents')).toHaveLength(30)

  wait('broken')
  for (let count = 0; count < 12; count += 1) {
    await askForHealth()
    await time.advance(5000)
  }
  // Health is answered 12 times here. If each answer made the broken read ask again at once, it
  // would have asked at least 12 times.
  expect(asked.filter((id) => id === 'broken').length).toBeLessThan(8)
})

it('asks at once for what was lost on its way before the deployment came back', async () => {
  const time = createTestClock()
  let lose = () => {}
  // Each call puts its own reject into `lose`, so `lose` fails the latest read and nothing else.
  const read = vi.fn(() => new Promise((_, reject) => (lose = () => reject(new Error('lost')))))
  void readUntilAnswered(read, new AbortController().signal, time)
  for (let attempt = 0; attempt < 9; attempt += 1) {
    lose()
    await time.advance(60_000)
  }
  // The tenth read is still on its way at this point. The return must be remembered until that
  // read is lost, so that the eleventh follows within a second and not after a long wait.
  returns.dispatch(deployment.origin)
  lose()
  await time.advance(1000)
  expect(read).toHaveBeenCalledTimes(11)
})

it('stops when nobody waits for the answer any more', async () => {
  const left = new AbortController()
  const read = () => {
    // Leaves while the read is under way. The 503 would otherwise be repeated, and the caller gets
    // the reason of the signal instead of that failure.
    left.abort()
    return Promise.reject(failure(503))
  }
  await expect(readUntilAnswered(read, left.signal, clock)).rejects.toBe(left.signal.reason)
})
