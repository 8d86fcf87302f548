import { expect, it } from 'vitest'
import { drawFirst, startOnceSeen } from './firstScreen'

function work() {
  const steps: string[] = []
  const start = () => {
    steps.push('started')
    return () => void steps.push('stopped')
  }
  return { steps, start }
}

it('starts what the first screen begins once people see it, and what they have left by then never', async () => {
  let show = () => {}
  drawFirst(new Promise<void>((resolve) => (show = resolve)))
  const [kept, left] = [work(), work()]
  const stop = startOnceSeen(kept)
  startOnceSeen(left)()
  await Promise.resolve()
  expect([kept.steps, left.steps]).toEqual([[], []])

  show()
  await expect.poll(() => kept.steps).toEqual(['started'])
  expect(left.steps).toEqual([])
  stop()
  expect(kept.steps).toEqual(['started', 'stopped'])
})

it('starts everything in a window that nobody sees', async () => {
  drawFirst(Promise.reject(new Error('It took too long.')))
  const { steps, start } = work()
  startOnceSeen({ start })
  await expect.poll(() => steps).toEqual(['started'])
  const later = work()
  startOnceSeen(later)
  expect(later.steps).toEqual(['started'])
})
