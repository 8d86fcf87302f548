/*
 * Follows the order around the two paints of the first screen: questions go out between them, and
 * what was put off starts after the second.
 */
import { expect, it } from 'vitest'
import { firstPaint, holdFirstScreen, onceSeen } from './firstScreen'

function work() {
  const steps: string[] = []
  const start = () => {
    steps.push('started')
    return () => void steps.push('stopped')
  }
  return { steps, start }
}

it('asks for what the first screen shows once it is painted, and begins the rest once its answers are', async () => {
  const [kept, left, later] = [work(), work(), work()]
  const seen: string[] = []
  const show = holdFirstScreen()
  void firstPaint()?.then(() => seen.push('asked'))
  const stop = onceSeen(kept.start)
  // Ended before the screen is shown, so it is taken off the waiting list and never starts.
  onceSeen(left.start)()

  await show(async () => {
    // Waiting here lets the question go out before the second paint is noted.
    await new Promise(setImmediate)
    seen.push(`painted, ${kept.steps.length} started`)
  })
  await Promise.resolve()
  expect(seen).toEqual(['painted, 0 started', 'asked', 'painted, 0 started'])
  expect(firstPaint()).toBeUndefined()
  onceSeen(later.start)
  expect([kept, left, later].map(({ steps }) => steps)).toEqual([['started'], [], ['started']])
  stop()
  expect(kept.steps).toEqual(['started', 'stopped'])
})
