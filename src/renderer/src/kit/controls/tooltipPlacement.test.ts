import { expect, it } from 'vitest'
import { placeTooltip, type TooltipPlacement } from './tooltipPlacement'

const VIEWPORT = { width: 1000, height: 800 }
const TOOLTIP = { width: 100, height: 24 }

it.each<[string, number, number, TooltipPlacement, { left: number; top: number }]>([
  ['above its anchor', 300, 200, 'above', { left: 300, top: 170 }],
  ['below one near the top of the window', 300, 50, 'above', { left: 300, top: 76 }],
  ['inside the right edge', 960, 200, 'above', { left: 892, top: 170 }],
  ['beside a rail, centred', 10, 200, 'right', { left: 46, top: 198 }],
  ['above where the room beside is short', 900, 200, 'right', { left: 892, top: 170 }],
])('stands %s', (_, left, top, placement, expected) => {
  const anchor = { left, top, right: left + 30, bottom: top + 20 }
  expect(placeTooltip(anchor, TOOLTIP, VIEWPORT, placement)).toEqual(expected)
})
