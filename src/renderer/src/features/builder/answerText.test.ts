/*
 * Checks that numbered pieces give one text whatever their order, and that the settled part only
 * grows while they come in order.
 */
import { expect, it } from 'vitest'
import { addPiece, NO_ANSWER, wholeText } from './answerText'

const answerOf = (...pieces: [index: number, text: string][]) =>
  pieces.reduce((answer, [index, text]) => addPiece(answer, { index, text }), NO_ANSWER)

it('joins the pieces of an answer in their order, each once', () => {
  // Piece 0 comes after piece 1 and is sorted before it; the second piece 1 replaces the first, so
  // "two " appears once.
  const answer = answerOf([1, 'two '], [0, 'One, '], [2, 'three.'], [1, 'two '])
  expect(wholeText(answer)).toBe('One, two three.')
})

it('only ever adds to what is settled, so that words cost the same in a long answer', () => {
  let answer = NO_ANSWER
  for (let index = 0; index < 300; index += 1) {
    const before = answer.text.settled
    answer = addPiece(answer, { index, text: `word ${index} ` })
    expect(answer.text.settled.startsWith(before)).toBe(true)
    expect(answer.text.end.length).toBeLessThanOrEqual(256)
  }
  expect(wholeText(answer)).toMatch(/^word 0 word 1 .* word 299 $/)
})
