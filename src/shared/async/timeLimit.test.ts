import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { withTimeLimit } from './timeLimit'

const never = () => new Promise<never>(() => undefined)

it('ends a wait that takes too long, and one that nobody wants any more', async () => {
  const clock = createTestClock()
  const session = new AbortController()
  const late = withTimeLimit(clock, 30_000, never)
  const left = withTimeLimit(clock, 30_000, never, session.signal)
  const outcomes = Promise.allSettled([late, left])
  session.abort(new Error('signed out'))
  await clock.advance(30_000)
  expect(await outcomes).toMatchObject([
    { reason: { name: 'TimeoutError' } },
    { reason: { message: 'signed out' } },
  ])
  expect(await withTimeLimit(clock, 30_000, () => Promise.resolve('answer'))).toBe('answer')
  expect(clock.pending()).toEqual([])
})
