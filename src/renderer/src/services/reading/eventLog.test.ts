/*
 * Plays the socket by calling `receive` and the deployment through `readAfter`, which answers from
 * `deployment.newest` unless `deployment.failure` is set. A test changes those two between steps
 * and lets reads and waits go on by advancing the test clock. Each batch handed to `apply` becomes
 * one array in `applied`, so the expectations check the grouping as well as the order.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { createEventLog } from './eventLog'
import { LoomwellHttpError } from '../loomwell/transport'

const event = (seq: number) => ({ seq })

/** A log whose deployment has the events up to a number. */
function openLog() {
  const clock = createTestClock()
  const end = new AbortController()
  const deployment = { newest: 0, reads: [] as number[], failure: null as Error | null }
  const applied: number[][] = []
  const failures: unknown[] = []
  const log = createEventLog({
    clock,
    signal: end.signal,
    async readAfter(seq) {
      // Noted before the outcome is known, so that a read that fails counts too.
      deployment.reads.push(seq)
      await Promise.resolve()
      if (deployment.failure) throw deployment.failure
      return Array.from({ length: Math.max(0, deployment.newest - seq) }, (_, index) =>
        event(seq + index + 1),
      )
    },
    apply: (events) => void applied.push(events.map(({ seq }) => seq)),
    onFailure: (failure) => void failures.push(failure),
  })
  return { log, clock, deployment, applied, failures, end: () => end.abort() }
}

it('applies each event once and in order, and reads what the socket has lost', async () => {
  const { log, clock, deployment, applied } = openLog()
  deployment.newest = 4
  // 3 leaves a gap after 1 and starts a read; the second 1 is dropped, and 4 joins 3 in waiting
  // without a read of its own.
  for (const seq of [1, 3, 1, 4]) log.receive(event(seq))
  expect(applied).toEqual([[1]])
  await clock.advance(0)
  log.receive(event(2))
  expect(applied).toEqual([[1], [2, 3, 4]])
  expect(deployment.reads).toEqual([1])
  expect(log.cursor()).toBe(4)
})

it('asks again for a gap while the deployment is away, or behind its own socket', async () => {
  const { log, clock, deployment, applied, failures } = openLog()
  deployment.failure = new TypeError('Failed to fetch')
  log.receive(event(3))
  await clock.advance(0)
  expect(failures).toEqual([deployment.failure])
  deployment.failure = null
  deployment.newest = 1
  // The repeated read brings only 1, so 3 still waits for 2 and the log has to ask once more by
  // itself.
  await clock.advance(1500)
  expect(failures.at(-1)).toBeNull()
  expect(applied).toEqual([[1]])
  deployment.newest = 2
  await clock.advance(1000)
  expect(applied).toEqual([[1], [2, 3]])
  expect(clock.pending()).toEqual([])
})

it('tries again with the next event after the deployment has refused to fill a gap', async () => {
  const { log, clock, deployment, applied } = openLog()
  deployment.failure = new LoomwellHttpError('Not now', undefined, 403)
  log.receive(event(2))
  // The refusal ends the filling, so a whole minute brings no second read. 2 stays in waiting
  // until 3 arrives and starts a new read from 0.
  await clock.advance(60_000)
  expect(deployment.reads).toEqual([0])
  deployment.failure = null
  deployment.newest = 3
  log.receive(event(3))
  await clock.advance(0)
  expect(applied).toEqual([[1, 2, 3]])
})

it('goes on from the place to which its owner has moved it', async () => {
  const { log, clock, applied, end } = openLog()
  log.receive(event(7))
  log.receive(event(9))
  // 7 is dropped as covered by the move, and 9 follows 8 directly.
  log.moveTo(8)
  expect(applied).toEqual([[9]])
  end()
  log.receive(event(10))
  await clock.advance(60_000)
  expect(applied).toEqual([[9]])
})
