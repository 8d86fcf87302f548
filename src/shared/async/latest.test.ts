import { expect, it } from 'vitest'
import { latest } from './latest'

it('ends the previous attempt when the next one starts, and every attempt with its session', () => {
  const session = new AbortController()
  const attempt = latest()
  const first = attempt(session.signal)
  const second = attempt(session.signal)
  expect([first.aborted, second.aborted]).toEqual([true, false])
  session.abort()
  expect(second.aborted).toBe(true)
})
