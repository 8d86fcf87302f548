import { expect, it } from 'vitest'
import { holdFirstScreen, onceSeen } from './firstScreen'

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
  const show = holdFirstScreen()
  const stop = onceSeen(kept.start)
  onceSeen(left.start)()
  expect(kept.steps).toEqual([])

  show()
  await Promise.resolve()
  onceSeen(later.start)
  expect([kept, left, later].map(({ steps }) => steps)).toEqual([['started'], [], ['started']])
  stop()
  expect(kept.steps).toEqual(['started', 'stopped'])
})
