import { expect, it } from 'vitest'
import { holdStarts, startOnceSeen } from './firstScreen'

function work() {
  const steps: string[] = []
  const start = () => {
    steps.push('started')
    return () => void steps.push('stopped')
  }
  return { steps, start }
}

it('starts what the first screen begins once people see it, and never what they have left by then', async () => {
  const [kept, left, later] = [work(), work(), work()]
  const startAll = holdStarts()
  const stop = startOnceSeen(kept)
  startOnceSeen(left)()
  expect(kept.steps).toEqual([])

  startAll()
  await Promise.resolve()
  startOnceSeen(later)
  expect([kept, left, later].map(({ steps }) => steps)).toEqual([['started'], [], ['started']])
  stop()
  expect(kept.steps).toEqual(['started', 'stopped'])
})
