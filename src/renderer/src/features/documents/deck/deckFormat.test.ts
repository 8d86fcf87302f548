/*
 * Checks how the front matter of a deck turns into tokens, how tokens turn into a style rule, and
 * which text remains as slides.
 */
import { expect, it } from 'vitest'
import { deckTokensOf, slideMarkdownOf, tokenStyleOf } from './deckFormat'

/**
 * The `accent: blue` behind the closing rule must never be read; if it were, the rows that expect
 * `{}` would get blue.
 */
const tokensIn = (...lines: string[]) =>
  deckTokensOf(['---', ...lines, '---', 'accent: blue'].join('\n'))

// A comment needs a blank before its `#`, so `#1f6f5c # green` keeps its colour. A colour word may
// have 30 letters, so 31 fail.
it.each([
  ['accent: #1f6f5c # green', { accent: '#1f6f5c' }],
  ['ACCENT : "#12345"', { accent: '#12345' }],
  ['accent: ""', {}],
  ['accent: rgb(1 2 3 / 50%)', { accent: 'rgb(1 2 3 / 50%)' }],
  ['accent: RGB(1, 2, 3)', {}],
  ['accent: red; } body { display: none', {}],
  ['accent: rgb(0,0,0) url (https://a.example)', {}],
  [`accent: ${'a'.repeat(31)}`, {}],
  ['accent: url(x)\naccent: teal\naccent: red', { accent: 'teal' }],
  ['accent_fg: white\naccentFg: black', { accentFg: 'white' }],
  ['Theme: dark', { theme: 'dark' }],
  ['theme: Dark', {}],
  ['font: "Iowan Old Style", Georgia', { font: '"Iowan Old Style", Georgia' }],
  ['font: "Gill Sans", "Optima"', { font: '"Gill Sans", "Optima"' }],
  ["font: Bob's", {}],
  ['font: a:b', {}],
])('reads %j as %j', (lines, tokens) => expect(tokensIn(lines)).toEqual(tokens))

it('puts what the author has chosen into one rule, or nothing', () => {
  expect(tokenStyleOf({ accent: 'teal', font: 'Georgia' })).toBe(
    '<style>.reveal{--lw-accent:teal;--lw-font-sans:Georgia,ui-sans-serif,-apple-system,sans-serif}</style>',
  )
  expect(tokenStyleOf({ theme: 'dark' })).toBe('')
})

// Without a closing rule there is no rest, and the content comes back whole.
it.each([
  ['\uFEFF---\r\ndeck: reveal\r\n ---\r\n# One\r\n', '# One\n'],
  ['---\ndeck: reveal\n# One', '---\ndeck: reveal\n# One'],
])('takes the slides from %j', (content, slides) => expect(slideMarkdownOf(content)).toBe(slides))
