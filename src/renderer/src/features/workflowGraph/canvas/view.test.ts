/*
 * Checks, for canvases from narrow to wide, that each card of the sample stays clear of the zoom
 * buttons when it is the step in view.
 */
import { expect, test } from 'vitest'
import { drawGraph } from './drawing'
import { CARD } from './layout'
import { report } from './testing/samples'
import { BUTTONS, viewOfStep } from './view'

test.each([
  { width: 280, height: 240 },
  { width: 330, height: 180 },
  { width: 560, height: 200 },
  { width: 1100, height: 260 },
])('covers no part of the step that is shown with its buttons: %j', (size) => {
  const drawing = drawGraph(report)
  for (const { step, x, y } of drawing.cards) {
    const view = viewOfStep(step.id, drawing, size)
    const left = view.x + x * view.zoom
    const right = left + CARD.width * view.zoom
    const bottom = view.y + (y + CARD.height) * view.zoom
    // The buttons fill only the lower right corner, so being left of them or above them is enough:
    // at 280 by 240, right up to 226 or bottom up to 130.
    const isBeside = right <= size.width - BUTTONS.width
    expect(left, step.id).toBeGreaterThanOrEqual(0)
    expect(isBeside || bottom <= size.height - BUTTONS.height, step.id).toBe(true)
  }
})
