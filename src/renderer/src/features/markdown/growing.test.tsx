/*
 * Grows each of fifty generated texts piece by piece and in one step, and expects both to draw the
 * same HTML.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { grow, startGrowing, type Growing } from './growing'
import { MarkdownBlocks } from './MarkdownBlocks'
import { randomMarkdown } from './testing/randomMarkdown'

const draw = (text: Growing): string =>
  renderToStaticMarkup(<MarkdownBlocks text={text} chatBlocks />)

it('draws a text that came in pieces like the whole text', () => {
  const random = randomMarkdown(1)
  for (let i = 0; i < 50; i++) {
    const text = random.text()
    const grown = random.cut(text).reduce((before, piece) => grow(before, piece), startGrowing())
    const whole = grow(startGrowing(), text, true)
    // Without `ended`, `grow` would return at once on an empty piece and leave the last line
    // unfinished.
    expect(draw(grow(grown, '', true)), JSON.stringify(text)).toBe(draw(whole))
  }
})
