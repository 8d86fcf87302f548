/*
 * Checks menu positions by plain numbers, in a window of 1000 by 800 that stands in for the global
 * one.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { placeFloatingMenu, shouldOpenFloatingMenuUpward } from './floatingPlacement'

beforeAll(() => {
  vi.stubGlobal('window', { innerWidth: 1000, innerHeight: 800 })
})
afterAll(() => {
  vi.unstubAllGlobals()
})

const anchor = (left: number, top: number) => ({ left, top, right: left + 30, bottom: top + 20 })

it('keeps a menu 8 pixels inside the window and turns it upward where there is more room', () => {
  const menu = { width: 182, height: 480 }
  // The right edges would meet at left 1000 - 182 = 818, but the margin allows 1000 - 182 - 8 =
  // 810.
  expect(placeFloatingMenu(anchor(970, 100), menu, 'below')).toMatchObject({ left: 810, top: 126 })
  // Below are 280 pixels, above 500: the menu ends at 500 - 6 = 494 and starts at 14.
  expect(placeFloatingMenu(anchor(500, 500), menu, 'below')).toMatchObject({ left: 348, top: 14 })
  expect(placeFloatingMenu(anchor(10, 700), menu, 'beside')).toMatchObject({ left: 48, top: 312 })
  // 400 pixels below are too few for 480, but the 380 above are fewer still.
  expect(shouldOpenFloatingMenuUpward(anchor(0, 380), 480)).toBe(false)
})

it.each([
  ['below', 300],
  ['above', 300],
  ['under', 460],
] as const)('never lays a long menu over its button, opened %s at %i', (placement, top) => {
  const button = anchor(500, top)
  const menu = { width: 182, height: 1200 }
  const place = placeFloatingMenu(button, menu, placement)
  // A menu of 1200 is cut to `maxHeight`: opened below 300, it runs from 326 to 792.
  const bottom = place.top + Math.min(menu.height, place.maxHeight)
  expect(place.top >= button.bottom || bottom <= button.top).toBe(true)
  expect([place.top >= 8, bottom <= 792]).toEqual([true, true])
})
