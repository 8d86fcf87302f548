/*
 * Checks which viewer a document gets from its type, its name and the beginning of its content,
 * and which of these wins when they disagree.
 */
import { expect, it } from 'vitest'
import { documentViewer } from './documentKinds'

const PAGE = '<html><body>'
const DECK = '---\ntitle: Launch\ndeck: "Reveal" # slides\n---\n# One'

// YAML wins over everything, then HTML, then slides. `<htmlish>` is no page because a blank or `>`
// must follow `html`. In the row with `\r`, the front matter never closes, and `#1` passes as a
// comment.
it.each([
  ['yaml', { path: 'flows/Plan.WF.YAML', content: PAGE }],
  ['yaml', { path: 'notes/settings', contentType: 'yaml', content: DECK }],
  ['html', { path: 'notes/board', title: 'Board.html' }],
  ['html', { path: 'notes/board.HTM' }],
  ['html', { path: 'notes/board.html.md', content: '\n <!DOCTYPE  html>' }],
  ['markdown', { path: 'notes/board.html.md', content: '<htmlish>' }],
  ['slides', { path: 'notes/deck.md', content: DECK }],
  ['slides', { path: 'notes/deck.md', content: DECK.replaceAll('\n', '\r\n') }],
  ['markdown', { path: 'notes/deck.md', content: `A rule\n${DECK}` }],
  ['markdown', { path: 'notes/deck.md', content: '---\ntitle: x\n---\ndeck: reveal' }],
  ['slides', { path: 'notes/deck.md', content: "\uFEFF---\rDeck :'REVEAL#1" }],
  ['yaml', { path: 'notes/deck.md', contentType: 'yaml', content: DECK }],
])('shows %s for %j', (viewer, document) =>
  expect(documentViewer({ content: '', ...document })).toBe(viewer),
)
