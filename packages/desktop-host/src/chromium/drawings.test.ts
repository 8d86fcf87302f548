import { expect, it } from 'vitest'
import type { Browser } from './browser'
import { createDrawingTrial } from './drawings'

const svg = (content: string) =>
  `<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`

it.each([
  [
    '<g><path d="M0 0h9v9z" fill="url(#a)"/></g><defs><linearGradient id="a"><stop/></linearGradient></defs>',
    0,
  ],
  ['<use href="#a"/>', 1],
  ['<rect filter="blur(900px)"/>', 1],
  ['<ellipse rx="9e9" ry="9e9" stroke-width="1e9"/>', 1],
  ['<g opacity="0.9"><g opacity="0.9"/></g>', 1],
  ['<rect style="mix-blend-mode:multiply"/>', 1],
  ['<!ENTITY a "a">', 1],
  ['<path fill="url(#a)" d="M0 0h9v9"/>'.repeat(100), 1],
  [`<path d="M0 0${'h9'.repeat(10_000)}"/>`, 1],
])('tries %s before a window shows it: %i', async (content, trials) => {
  let opened = 0
  const openHiddenPage = () => {
    opened += 1
    return Promise.reject(new Error('There is no browser.'))
  }
  const { canBeDrawn } = createDrawingTrial({ openHiddenPage } as unknown as Browser)
  const bytes = Buffer.from(svg(content))
  expect(await canBeDrawn({ type: 'image/svg+xml', bytes })).toBe(trials === 0)
  expect(opened).toBe(trials)
})
