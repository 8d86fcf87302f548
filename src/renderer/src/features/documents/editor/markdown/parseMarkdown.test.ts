import { expect, it } from 'vitest'
import { forgetAhead, parseAhead, parseMarkdown } from './parseMarkdown'

it('reads ahead piece by piece, and gives up a text that takes too long', () => {
  const text = 'A line.\n\n'.repeat(2000)
  let pieces = 1
  while (parseAhead(text)) pieces += 1
  expect(pieces).toBeGreaterThan(2)
  expect(parseMarkdown(text).blocks).toHaveLength(2000)
  // Each would take minutes.
  for (const slow of [']]', ']]]]]]]]\n']) expect(parseAhead(slow.repeat(50_000))).toBe(false)
  forgetAhead()
})
